import { StyleSheet, View } from "react-native";
import { NativeIcon } from "../../ui/icons/NativeIcon";

export interface BellMarkProps {
  readonly size: number;
  readonly color: string;
  readonly crossed: boolean;
}

export function BellMark({ size, color, crossed }: BellMarkProps) {
  return (
    <View style={{ width: size, height: size }}>
      <NativeIcon name="bell" size={size} color={color} />
      {crossed ? (
        <View style={[styles.line, { top: size / 2 - 1, width: size, backgroundColor: color }]} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  line: {
    position: "absolute",
    height: 1.6,
    borderRadius: 1,
    transform: [{ rotate: "45deg" }],
  },
});
