/** Glass surfaces, and the blurred ground of the composer. */
export {
  ComposerBlurTarget,
  type ComposerBlurTargetProps,
  ComposerDockBlur,
  type ComposerDockBlurProps,
  PageBackdropVisible,
} from "./ComposerBackdrop";
export { GlassMaterial, type GlassMaterialProps } from "./GlassMaterial";
export { NativeLiquidGlassView, supportsNativeLiquidGlass } from "./liquidGlass";
