import type { ReactNode } from "react";
import { type StyleProp, View, type ViewStyle } from "react-native";

/** Whether the operating system has a glass effect of its own; Android and browsers have none. */
export const supportsNativeLiquidGlass = (): boolean => false;

export interface NativeLiquidGlassViewProps {
  readonly style?: StyleProp<ViewStyle>;
  readonly glassStyle?: "regular" | "clear";
  readonly tintColor?: string;
  readonly interactive?: boolean;
  readonly dark?: boolean;
  readonly children?: ReactNode;
}

/** The system's glass where there is one, else a plain container. */
export const NativeLiquidGlassView = ({ style, children }: NativeLiquidGlassViewProps) => (
  <View style={style}>{children}</View>
);
