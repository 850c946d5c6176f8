import { StyleSheet, Text, View } from "react-native";
import { useTheme } from "../ui/theme/ThemeContext";

export function ChatToast({ text }: { readonly text: string }) {
  const { dark } = useTheme();
  const [ground, ink] = dark ? ["#f4f1eef2", "#161616"] : ["#211d1af0", "#ffffff"];
  return (
    <View role="status" aria-live="polite" style={[styles.toast, { backgroundColor: ground }]}>
      <Text style={[styles.text, { color: ink }]}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  toast: { paddingHorizontal: 16, paddingVertical: 9, borderRadius: 18 },
  text: { fontSize: 14, lineHeight: 19, fontWeight: "500", textAlign: "center" },
});
