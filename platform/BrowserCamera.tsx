import { useEffect, useEffectEvent, useRef } from "react";
import { type StyleProp, View, type ViewStyle } from "react-native";

export interface BrowserCameraProps {
  /** The first ones hold for as long as it is shown. */
  readonly constraints: MediaStreamConstraints;
  readonly fit: "contain" | "cover";
  /** The picture moves; what it gives is called when the camera is closed. */
  readonly onPicture: (view: HTMLVideoElement, stream: MediaStream) => () => void;
  readonly onFail: () => void;
  readonly style?: StyleProp<ViewStyle>;
}

/** What a camera of the browser sees. */
export function BrowserCamera({ constraints, fit, onPicture, onFail, style }: BrowserCameraProps) {
  const picture = useRef<HTMLVideoElement>(null);
  const open = useEffectEvent(() => navigator.mediaDevices.getUserMedia(constraints));
  const begin = useEffectEvent(onPicture);
  const fail = useEffectEvent(onFail);
  useEffect(() => {
    let isOpen = true;
    let stream: MediaStream | undefined;
    let end: (() => void) | undefined;
    const start = async () => {
      const opened = await open();
      const view = picture.current;
      if (!isOpen || !view) {
        stopCamera(opened);
        return;
      }
      stream = opened;
      view.srcObject = opened;
      await view.play();
      if (isOpen) end = begin(view, opened);
    };
    start().catch(() => {
      if (isOpen) fail();
    });
    return () => {
      isOpen = false;
      end?.();
      if (stream) stopCamera(stream);
    };
  }, []);
  return (
    <View style={style}>
      <video
        ref={picture}
        muted
        playsInline
        style={{ width: "100%", height: "100%", objectFit: fit }}
      />
    </View>
  );
}

export function stopCamera(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
