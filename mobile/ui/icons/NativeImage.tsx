/*
 * Hands a picture on to PlatformImage and settles the defaults in one place: contained, not
 * animated, without memory cache or transition.
 */
import { memo } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import type { PlatformImageProps } from "../../../platform/doors";
import { PlatformImage } from "../../../platform/PlatformImage";

export interface NativeImageProps {
  /** An address, or a picture that comes with the app. */
  readonly source: PlatformImageProps["source"];
  readonly style?: StyleProp<ViewStyle>;
  readonly fit?: PlatformImageProps["fit"];
  readonly animated?: boolean;
  /**
   * Off unless asked for; MainHeaderIcon, MenuActionIcon and NativeIcon turn it on, SuccessBadge
   * does not.
   */
  readonly memoryCache?: boolean;
  readonly manageAnimation?: boolean;
  readonly recyclingKey?: string | undefined;
  readonly transition?: number;
  readonly onWhite?: boolean;
  readonly onLoad?: PlatformImageProps["onLoad"];
  readonly onError?: PlatformImageProps["onError"];
  /** Pictures are always decoded whole. */
  readonly earlyResize?: boolean;
}

/**
 * memo compares the props one by one by identity, so a style object or callback created anew in
 * the parent's render makes this render again, even with equal contents.
 */
export const NativeImage = memo(function NativeImage({
  source,
  style,
  fit = "contain",
  animated = false,
  memoryCache = false,
  manageAnimation = false,
  recyclingKey,
  transition = 0,
  onWhite = false,
  onLoad,
  onError,
}: NativeImageProps) {
  return (
    <PlatformImage
      source={source}
      style={style}
      fit={fit}
      animated={animated}
      memoryCache={memoryCache}
      manageAnimation={manageAnimation}
      recyclingKey={recyclingKey}
      transition={transition}
      onWhite={onWhite}
      onLoad={onLoad}
      onError={onError}
    />
  );
});
