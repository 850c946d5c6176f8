import { memo } from "react";
import { StyleSheet, View, type ViewStyle } from "react-native";
import { Gradient } from "../../../platform/Gradient";
import { type GlassLayer, type GlassLook, glassLayers } from "./glassLayers";
import { decoration } from "./hidden";
import { NativeLiquidGlassView, supportsNativeLiquidGlass } from "./liquidGlass";
import { useReducedEffects } from "./reducedEffects";
import { useTheme } from "./ThemeContext";

export interface GlassMaterialProps extends Partial<GlassLook> {
  readonly radius?: number;
  /** Accepted for surfaces over moving content; the material looks the same. */
  readonly blur?: boolean;
}

/** A glass surface behind the content of the control that it is the first child of. */
export const GlassMaterial = memo(function GlassMaterial({
  radius = 0,
  tone = "glass",
  amber = false,
  wide = false,
  outlineOnly = false,
  liquid = false,
}: GlassMaterialProps) {
  const theme = useTheme();
  const { reduceTransparency } = useReducedEffects();
  const layers = glassLayers(theme, { tone, amber, wide, outlineOnly, liquid }, reduceTransparency);
  if (layers.length === 0) return null;
  const shape: ViewStyle = tone === "ambient" ? {} : { borderRadius: radius };
  const native =
    tone === "glass" && liquid && !amber && !reduceTransparency && supportsNativeLiquidGlass();
  return (
    <View {...decoration} style={[StyleSheet.absoluteFill, shape, styles.clip]}>
      {native ? (
        <NativeLiquidGlassView style={[StyleSheet.absoluteFill, shape]} dark={theme.dark} />
      ) : (
        // biome-ignore lint/suspicious/noArrayIndexKey: the layers of one surface never change places
        layers.map((layer, index) => <Layer key={index} layer={layer} shape={shape} />)
      )}
    </View>
  );
});

function Layer({ layer, shape }: { readonly layer: GlassLayer; readonly shape: ViewStyle }) {
  const { fill, colors, stops, from, to, border } = layer;
  const edge: ViewStyle = border === undefined ? {} : { borderWidth: 1, borderColor: border };
  if (!colors) {
    return <View style={[StyleSheet.absoluteFill, shape, { backgroundColor: fill }, edge]} />;
  }
  const gradient = { colors, stops, from, to };
  return <Gradient {...gradient} style={[StyleSheet.absoluteFill, shape, edge]} />;
}

const styles = StyleSheet.create({ clip: { overflow: "hidden", pointerEvents: "none" } });
