import type { ViewStyle } from "react-native";

/** Paints a background written as in CSS. */
export const backgroundImage = (image: string): ViewStyle => ({
  experimental_backgroundImage: image,
});
