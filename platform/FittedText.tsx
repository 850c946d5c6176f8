import { Text } from "react-native";
import type { FittedTextProps } from "./doors";

export const FittedText = ({ smallest, wraps = false, ...text }: FittedTextProps) =>
  wraps ? (
    // Android divides a long word as the language does.
    <Text {...text} android_hyphenationFrequency="full" />
  ) : (
    <Text {...text} numberOfLines={1} adjustsFontSizeToFit minimumFontScale={smallest} />
  );
