import { StyleSheet, Text, type TextProps } from "react-native";
import { FittedText } from "../../../platform/FittedText";
import { LongText } from "./LongText";
import { useNarrowWindow } from "./narrowWindow";

const LONGEST_LABEL = 256;

/** In a narrow window a long word is drawn smaller rather than broken. */
export function UnbrokenText({ style, ...text }: TextProps) {
  const isNarrow = useNarrowWindow();
  const { children } = text;
  // Such as the announcement of a group, in which somebody may have written anything.
  if (typeof children === "string" && children.length > LONGEST_LABEL) {
    return (
      <LongText {...text} style={style}>
        {children}
      </LongText>
    );
  }
  return isNarrow ? (
    <FittedText wraps smallest={0.6} {...text} style={[styles.withinRoom, style]} />
  ) : (
    <Text {...text} style={style} />
  );
}

const styles = StyleSheet.create({ withinRoom: { minWidth: 0, maxWidth: "100%" } });
