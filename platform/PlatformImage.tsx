import { Image, type ImageProps } from "expo-image";
import { useEffect, useRef, useState } from "react";
import type { PlatformImageProps } from "./doors";

export function PlatformImage({
  source,
  fit,
  animated,
  memoryCache,
  manageAnimation,
  recyclingKey,
  transition,
  onWhite,
  style,
  onLoad,
  onError,
}: PlatformImageProps) {
  const view = useRef<Image>(null);
  // A recycled row starts with another picture.
  useEffect(() => {
    if (!manageAnimation) return;
    // A picture that has not loaded yet, or never moves, refuses both.
    if (animated) view.current?.startAnimating().catch(() => undefined);
    else view.current?.stopAnimating().catch(() => undefined);
  }, [manageAnimation, animated, recyclingKey]);
  const key = recyclingKey ?? source;
  const [shown, setShown] = useState<typeof key>();
  const ground = onWhite && shown === key && { backgroundColor: "#fff" };
  return (
    <Image
      ref={view}
      source={
        // A server gives the same picture another address each time.
        typeof source === "string" && memoryCache && recyclingKey
          ? { uri: source, cacheKey: recyclingKey }
          : (source ?? null)
      }
      contentFit={fit}
      cachePolicy={memoryCache ? "memory" : "none"}
      autoplay={animated}
      transition={transition}
      recyclingKey={recyclingKey ?? null}
      style={[style, ground] as ImageProps["style"]}
      onDisplay={() => {
        if (onWhite) setShown(key);
      }}
      onLoad={({ source: { width, height } }) => onLoad?.({ width, height })}
      onError={onError}
    />
  );
}
