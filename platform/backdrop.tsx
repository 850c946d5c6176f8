import { BlurTargetView, BlurView } from "expo-blur";
import { useEffect, useState } from "react";
import { Platform, StyleSheet } from "react-native";
import type { BackdropBlurProps, BackdropTargetProps } from "./doors";

/** Older systems blur too slowly to do it while a list moves. */
export const canBlurBackdrop = Platform.OS === "android" && Number(Platform.Version) >= 31;

export function BackdropTarget({ targetRef, children }: BackdropTargetProps) {
  if (!canBlurBackdrop) return children;
  return (
    <BlurTargetView ref={targetRef} style={styles.target}>
      {children}
    </BlurTargetView>
  );
}

export function BackdropBlur({ target, dark }: BackdropBlurProps) {
  const [ready, setReady] = useState(false);
  useEffect(() => {
    // The target has no view of its own before its first frame.
    const frame = requestAnimationFrame(() => setReady(true));
    return () => cancelAnimationFrame(frame);
  }, []);
  return (
    <BlurView
      blurTarget={target}
      blurMethod={ready ? "dimezisBlurViewSdk31Plus" : "none"}
      blurReductionFactor={1.6}
      intensity={26}
      tint={dark ? "systemUltraThinMaterialDark" : "default"}
      style={StyleSheet.absoluteFill}
    />
  );
}

const styles = StyleSheet.create({ target: { flex: 1 } });
