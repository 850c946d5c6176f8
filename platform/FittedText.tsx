import { Text } from "react-native";
import type { FittedTextProps } from "./doors";

export const FittedText = ({ smallest, ...text }: FittedTextProps) => (
  <Text {...text} numberOfLines={1} adjustsFontSizeToFit minimumFontScale={smallest} />
);
