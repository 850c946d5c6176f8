import { RefreshControl } from "react-native";
import type { PullControlProps } from "./doors";

export const PullControl = ({ color, background, label: _, ...control }: PullControlProps) => (
  <RefreshControl
    colors={[color]}
    tintColor={color}
    progressBackgroundColor={background}
    progressViewOffset={8}
    {...control}
  />
);
