import { useEffect, useState } from "react";
import { ActivityIndicator, StyleSheet } from "react-native";

/** Most answers come sooner, and need no sign. */
const QUIET_MS = 300;

/** Turns at the edge of a button whose action is under way. */
export function WorkingSign({ color }: { readonly color: string }) {
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setVisible(true), QUIET_MS);
    return () => clearTimeout(timer);
  }, []);
  return visible ? <ActivityIndicator size="small" color={color} style={styles.sign} /> : null;
}

const styles = StyleSheet.create({ sign: { position: "absolute", left: 18, top: 0, bottom: 0 } });
