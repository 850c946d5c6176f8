import { StyleSheet, Text, type TextProps } from "react-native";
import { FittedText } from "../../../platform/FittedText";
import { useNarrowWindow } from "./narrowWindow";

/** In a narrow window a long word is drawn smaller rather than broken. */
export function UnbrokenText({ style, ...text }: TextProps) {
  return useNarrowWindow() ? (
    <FittedText wraps smallest={0.6} {...text} style={[styles.withinRoom, style]} />
  ) : (
    <Text {...text} style={style} />
  );
}

const styles = StyleSheet.create({ withinRoom: { minWidth: 0, maxWidth: "100%" } });
