import { type CSSProperties, type SyntheticEvent, useEffect, useState } from "react";
import { View } from "react-native";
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
  const uri = typeof source === "object" ? source.uri : source?.toString();
  const [failed, setFailed] = useState<string>();
  const hasFailed = uri !== undefined && failed === uri;
  // It comes as soon as there is a network again.
  useEffect(() => {
    if (!hasFailed) return undefined;
    const retry = () => setFailed(undefined);
    addEventListener("online", retry);
    return () => removeEventListener("online", retry);
  }, [hasFailed]);
  const key = recyclingKey ?? uri;
  const [shown, setShown] = useState<string>();
  const still = !animated && (manageAnimation || (uri !== undefined && isGif(uri)));
  const picture: CSSProperties = {
    display: "block",
    width: "100%",
    height: "100%",
    objectFit: fit,
    opacity: transition > 0 && shown !== key ? 0 : 1,
    transition: transition > 0 ? `opacity ${transition}ms` : undefined,
  };
  const loaded = (event: SyntheticEvent<HTMLImageElement>) => {
    const image = event.currentTarget;
    const { naturalWidth: width, naturalHeight: height } = image;
    if (transition > 0) setShown(key);
    if (onWhite) drawOnWhite(image);
    onLoad?.({ width, height });
  };
  const fail = () => {
    setFailed(uri);
    onError?.();
  };
  return (
    <View style={[{ overflow: "hidden" }, style]}>
      {uri === undefined || hasFailed ? null : still ? (
        <StillFrame key={key} uri={uri} style={picture} onLoad={loaded} onError={fail} />
      ) : (
        <img
          key={key}
          src={uri}
          alt=""
          draggable={false}
          decoding={decodingOf(uri, memoryCache)}
          style={picture}
          onLoad={loaded}
          onError={fail}
        />
      )}
    </View>
  );
}

/** Once it is decoded: before, an ordinary photo would begin as a white field. */
function drawOnWhite(image: HTMLImageElement): void {
  const draw = () => {
    image.style.backgroundColor = "#fff";
  };
  // It fails when another picture is on its way, which tells as it comes.
  image.decode().then(draw, () => undefined);
}

/** Letters of an address that holds a picture no larger than the photo of a person. */
const SMALL_PICTURE = 100_000;

/**
 * Icons and photos of people are there in the first frame. Fetched pictures can be large, and would hold up a list
 * that scrolls.
 */
function decodingOf(uri: string, memoryCache: boolean) {
  if (uri.startsWith("data:") && uri.length < SMALL_PICTURE) return "sync";
  if (!memoryCache) return "async";
  return uri.startsWith("blob:") ? "auto" : "sync";
}

const isGif = (uri: string) => uri.startsWith("data:image/gif") || /\.gif($|[?#])/i.test(uri);

interface StillFrameProps {
  readonly uri: string;
  readonly style: CSSProperties;
  readonly onLoad: (event: SyntheticEvent<HTMLImageElement>) => void;
  readonly onError: () => void;
}

/** A browser can't stop a moving picture: its first frame is drawn instead. */
function StillFrame({ uri, style, onLoad, onError }: StillFrameProps) {
  const [frame, setFrame] = useState<string>();
  const draw = (event: SyntheticEvent<HTMLImageElement>) => {
    onLoad(event);
    const image = event.currentTarget;
    const canvas = document.createElement("canvas");
    canvas.width = image.naturalWidth;
    canvas.height = image.naturalHeight;
    canvas.getContext("2d")?.drawImage(image, 0, 0);
    try {
      setFrame(canvas.toDataURL());
    } catch {
      // A picture of another address can't be read back; it stays hidden rather than moving.
    }
  };
  return frame === undefined ? (
    <img
      src={uri}
      alt=""
      style={{ ...style, visibility: "hidden" }}
      onLoad={draw}
      onError={onError}
    />
  ) : (
    <img src={frame} alt="" draggable={false} style={style} />
  );
}
