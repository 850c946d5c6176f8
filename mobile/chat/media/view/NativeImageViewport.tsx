/*
 * Shows one still picture or GIF that can be zoomed and moved by gestures, keys and accessibility
 * actions. Layout gives the size of the view, and with the size of the picture that yields the
 * fitted size. The viewport from the gesture hook moves the picture through an animated style,
 * while its percent comes through a render, is read out as the slider's value, and decides how
 * large the picture is decoded.
 */
import { memo, useState } from "react";
import { PixelRatio, StyleSheet, View } from "react-native";
import { GestureDetector } from "react-native-gesture-handler";
import Animated, { type SharedValue, useAnimatedStyle } from "react-native-reanimated";
import { appState } from "../../../../platform/appState";
import { onKeys } from "../../../../platform/keys";
import { useLocale } from "../../../i18n/LocaleContext";
import { NativeImage } from "../../../ui/icons/NativeImage";
import { useStore } from "../../../ui/page/useStore";
import { fitNativeImage, imageDecodeScale } from "./imageGeometry";
import { useViewportGestures } from "./useViewportGestures";

export interface NativeImageViewportProps {
  readonly uri: string;
  /** In pixels. */
  readonly width: number;
  readonly height: number;
  /** A GIF moves. */
  readonly animated: boolean;
  readonly active: boolean;
  readonly onError: () => void;
  /** How far a swipe has pulled the picture down, for everything that moves with it. */
  readonly dismissOffsetY?: SharedValue<number>;
  readonly onDismiss?: () => void;
}

/**
 * One press of a key or one accessibility action adds or takes half the fitted size, so 100
 * percent becomes 150.
 */
const STEP = 0.5;

/** A picture to look at closely: it zooms around the fingers, up to four times. */
export const NativeImageViewport = memo(function NativeImageViewport({
  uri,
  width,
  height,
  animated,
  active,
  onError,
  dismissOffsetY,
  onDismiss,
}: NativeImageViewportProps) {
  const { choose } = useLocale();
  const isInFront = useStore(appState, appState.isActive);
  // A GIF also stands still while the app is not in front, even if the caller still says active.
  const enabled = active && isInFront;
  // Zero until onLayout has measured the view. Until then the fitted size is zero by zero, the
  // decode scale is 0, and no NativeImage is mounted.
  const [view, setView] = useState({ width: 0, height: 0 });
  const image = { width, height };
  const controls = useViewportGestures({ uri, view, image, enabled, dismissOffsetY, onDismiss });
  const { gesture, viewport, percent, zoomTo } = controls;
  const place = useAnimatedStyle(() => {
    const { x, y, scale } = viewport.value;
    return { transform: [{ translateX: x }, { translateY: y }, { scale }] };
  });

  const fitted = fitNativeImage(view, image);
  // With 4000 by 3000 pixels fitted at 400 by 300, 200 percent and density 2, the pixels would
  // allow 5 but the zoom asks for 2. The image is laid out at 800 by 600 and scaled by a half
  // inside, so the zoom transform outside still starts from 400 by 300.
  const decode = imageDecodeScale(fitted, image, percent / 100, PixelRatio.get());
  const decoded = { width: fitted.width * decode, height: fitted.height * decode };
  const zoomIn = () => zoomTo((scale) => scale + STEP);
  const zoomOut = () => zoomTo((scale) => scale - STEP);
  const fit = () => zoomTo(() => 1);
  // The keys must match the names in accessibilityActions; a name that is not here does nothing.
  const actions: Readonly<Record<string, () => void>> = {
    "zoom-in": zoomIn,
    "zoom-out": zoomOut,
    fit,
  };
  return (
    <GestureDetector gesture={gesture} touchAction="none">
      <View
        accessible
        role="slider"
        tabIndex={0}
        aria-label={
          animated ? choose("GIF 查看器", "GIF viewer") : choose("图片查看器", "Image viewer")
        }
        aria-valuemin={100}
        aria-valuemax={400}
        aria-valuenow={percent}
        aria-valuetext={choose("缩放 {value0}%", "Zoom {value0}%", { value0: percent })}
        accessibilityActions={[
          { name: "zoom-in", label: choose("放大图片", "Zoom in") },
          { name: "zoom-out", label: choose("缩小图片", "Zoom out") },
          { name: "fit", label: choose("恢复图片尺寸", "Fit image") },
        ]}
        onAccessibilityAction={({ nativeEvent }) => actions[nativeEvent.actionName]?.()}
        {...onKeys({ "+": zoomIn, ArrowUp: zoomIn, "-": zoomOut, ArrowDown: zoomOut, "0": fit })}
        onLayout={({ nativeEvent }) => {
          const { width, height } = nativeEvent.layout;
          // Handing back the same object when the size is unchanged spares a render, which a new
          // object with equal numbers would cause.
          setView((before) =>
            before.width === width && before.height === height ? before : { width, height },
          );
        }}
        style={styles.view}
      >
        <Animated.View style={[fitted, styles.picture, place]}>
          {decode > 0 ? (
            <NativeImage
              source={uri}
              // Laid out as large as it is decoded, and shown as large as it fits.
              style={[decoded, { transform: [{ scale: 1 / decode }] }]}
              animated={animated && enabled}
              manageAnimation={animated}
              onWhite={!animated}
              recyclingKey={uri}
              onError={onError}
            />
          ) : null}
        </Animated.View>
      </View>
    </GestureDetector>
  );
});

/**
 * The picture takes no touches itself, so they land on the view that carries the gesture.
 */
const styles = StyleSheet.create({
  view: { flex: 1, alignItems: "center", justifyContent: "center", overflow: "hidden" },
  picture: { alignItems: "center", justifyContent: "center", pointerEvents: "none" },
});
