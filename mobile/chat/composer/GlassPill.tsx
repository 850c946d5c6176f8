import type { ReactNode } from "react";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { NativeLiquidGlassView, supportsNativeLiquidGlass } from "../../ui/theme/liquidGlass";
import { useReducedEffects } from "../../ui/theme/reducedEffects";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface ChatGlassPillProps {
  readonly radius: number;
  readonly interactive?: boolean;
  /** Any colour gives the accent-tinted glass. */
  readonly tintColor?: string | undefined;
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
}

/** The rounded glass that the floating controls of a chat are made of. */
export function ChatGlassPill({
  radius,
  interactive = false,
  tintColor,
  style,
  children,
}: ChatGlassPillProps) {
  const { dark } = useTheme();
  const { reduceTransparency } = useReducedEffects();
  const shape = { borderRadius: radius };
  if (!reduceTransparency && supportsNativeLiquidGlass()) {
    return (
      <NativeLiquidGlassView
        glassStyle="regular"
        dark={dark}
        interactive={interactive}
        {...(tintColor && { tintColor })}
        style={[shape, style]}
      >
        {children}
      </NativeLiquidGlassView>
    );
  }
  return (
    <View style={[styles.clip, shape, style]}>
      <GlassMaterial liquid radius={radius} amber={Boolean(tintColor)} />
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ clip: { overflow: "hidden" } });
