import { StyleSheet, View } from "react-native";
import { GlassMaterial } from "../theme/GlassMaterial";
import { useTheme } from "../theme/ThemeContext";
import { NativeIcon } from "./NativeIcon";

/** Shows whether a row of a list is chosen. The row itself takes the touches and tells its state. */
export function CheckCircle({ checked }: { readonly checked: boolean }) {
  const theme = useTheme();
  const colors = checked
    ? { backgroundColor: theme.accent, borderColor: theme.accentLine }
    : { backgroundColor: theme.surface, borderColor: theme.iconSecondary };
  return (
    <View style={[styles.circle, colors]}>
      {checked ? (
        <>
          <GlassMaterial amber radius={12} />
          <NativeIcon name="check" size={15} color={theme.onAccent} />
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  circle: {
    width: 24,
    height: 24,
    borderRadius: 12,
    borderWidth: 1.5,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
});
