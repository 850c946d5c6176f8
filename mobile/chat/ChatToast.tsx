import { useCallback, useEffect, useRef } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useTheme } from "../ui/theme/ThemeContext";
import type { ChatPage } from "./state/ChatPage";

export function ChatToast({ text }: { readonly text: string }) {
  const { dark } = useTheme();
  const [ground, ink] = dark ? ["#f4f1eef2", "#161616"] : ["#211d1af0", "#ffffff"];
  return (
    <View role="status" aria-live="polite" style={[styles.toast, { backgroundColor: ground }]}>
      <Text style={[styles.text, { color: ink }]}>{text}</Text>
    </View>
  );
}

const TOAST_MS = 1800;

/** One short line above the composer; a new one takes the place of the one that shows. */
export function useToast(page: ChatPage): (text: string) => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  return useCallback(
    (toast) => {
      clearTimeout(timer.current);
      page.change({ toast });
      timer.current = setTimeout(() => page.change({ toast: "" }), TOAST_MS);
    },
    [page],
  );
}

const styles = StyleSheet.create({
  toast: { paddingHorizontal: 16, paddingVertical: 9, borderRadius: 18 },
  text: { fontSize: 14, lineHeight: 19, fontWeight: "500", textAlign: "center" },
});
