import { createContext, memo, type ReactNode, type RefObject, useContext } from "react";
import { StyleSheet, View } from "react-native";
import { BackdropBlur, BackdropTarget, canBlurBackdrop } from "../../../platform/backdrop";
import { Gradient } from "../../../platform/Gradient";
import { decoration } from "./hidden";
import { useReducedEffects } from "./reducedEffects";
import { useTheme } from "./ThemeContext";

/** Whether the page is on the screen, be it under another one that is coming or going. */
export const PageBackdropVisible = createContext(true);

/** How far above the dock its blur begins. */
const OVERHANG = 18;

const FADE = [
  [0, 0],
  [0.24, 0.32],
  [0.5, 0.78],
  [0.74, 0.96],
  [1, 1],
] as const;

/** The same fade as a plain veil, where a blur costs too much. */
const VEIL = {
  stops: FADE.map(([place]) => place),
  light: FADE.map(([, opacity]) => `rgba(255,255,255,${(opacity * 29) / 255})`),
  dark: FADE.map(([, opacity]) => `rgba(37,37,37,${(opacity * 36) / 255})`),
};

export interface ComposerBlurTargetProps {
  readonly targetRef: RefObject<View | null>;
  /** Accepted for systems that record the content all the time. */
  readonly captureEnabled?: boolean;
  readonly children: ReactNode;
}

/** Wraps the content that shows through the composer's dock. */
export const ComposerBlurTarget = ({ targetRef, children }: ComposerBlurTargetProps) => (
  <BackdropTarget targetRef={targetRef}>{children}</BackdropTarget>
);

export interface ComposerDockBlurProps {
  readonly blurTarget: RefObject<View | null> | undefined;
  /** Height below the dock that its ground covers as well. */
  readonly bottomInset: number;
}

/** The ground of the composer's dock. */
export const ComposerDockBlur = memo(function ComposerDockBlur({
  blurTarget,
  bottomInset,
}: ComposerDockBlurProps) {
  const theme = useTheme();
  const visible = useContext(PageBackdropVisible);
  const { reduceTransparency } = useReducedEffects();
  if (!visible) return null;
  if (reduceTransparency) {
    const colors = { backgroundColor: theme.surface, borderTopColor: theme.line };
    return <View {...decoration} style={[styles.plate, { bottom: -bottomInset }, colors]} />;
  }
  return (
    <View {...decoration} style={[styles.region, { bottom: -bottomInset }]}>
      {canBlurBackdrop && blurTarget ? (
        <BackdropBlur target={blurTarget} dark={theme.dark} fade={FADE} />
      ) : (
        <Gradient
          colors={theme.dark ? VEIL.dark : VEIL.light}
          stops={VEIL.stops}
          style={StyleSheet.absoluteFill}
        />
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  plate: {
    position: "absolute",
    top: 0,
    left: 0,
    right: 0,
    borderTopWidth: StyleSheet.hairlineWidth,
    pointerEvents: "none",
  },
  region: {
    position: "absolute",
    top: -OVERHANG,
    left: 0,
    right: 0,
    pointerEvents: "none",
  },
});
