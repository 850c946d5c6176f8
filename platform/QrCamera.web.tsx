import decodeQR from "qr/decode.js";
import { useEffect, useEffectEvent, useRef } from "react";
import { View } from "react-native";
import type { CameraPermission, CameraPermissionDoor, QrCameraProps } from "./qrCameraDoor";

const REFUSED: CameraPermission = { granted: false, canAskAgain: false };

/** Not every browser tells; those that don't are asked when the picture starts. */
const readStatus = (): Promise<PermissionStatus | undefined> =>
  navigator.permissions.query({ name: "camera" as PermissionName }).catch(() => undefined);

export const cameraPermission: CameraPermissionDoor = {
  async read() {
    const status = await readStatus();
    return { granted: status?.state === "granted", canAskAgain: status?.state !== "denied" };
  },
  async request() {
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video: true });
      stop(stream);
      return { granted: true, canAskAgain: true };
    } catch (failure) {
      // Anything but a refusal, such as a missing camera, is told when the picture starts.
      if (failure instanceof DOMException && failure.name === "NotAllowedError") return REFUSED;
      throw failure;
    }
  },
  subscribe(listener) {
    const ended = new AbortController();
    const { signal } = ended;
    void readStatus().then((status) => status?.addEventListener("change", listener, { signal }));
    return () => ended.abort();
  },
};

const BETWEEN_LOOKS_MS = 120;
/** Enough for a code that fills a third of the picture, and quick to look through. */
const LONGEST_SIDE = 800;

export function QrCamera({ onCode, onFail, style }: QrCameraProps) {
  const picture = useRef<HTMLVideoElement>(null);
  const tell = useEffectEvent(onCode);
  const fail = useEffectEvent(onFail);
  useEffect(() => {
    let isOpen = true;
    let stream: MediaStream | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const start = async () => {
      const opened = await navigator.mediaDevices.getUserMedia({
        video: { facingMode: "environment" },
      });
      const view = picture.current;
      if (!isOpen || !view) {
        stop(opened);
        return;
      }
      stream = opened;
      view.srcObject = opened;
      await view.play();
      const canvas = document.createElement("canvas");
      const look = () => {
        const text = readCode(view, canvas);
        if (!isOpen) return;
        if (text !== undefined) tell(text);
        timer = setTimeout(look, BETWEEN_LOOKS_MS);
      };
      look();
    };
    start().catch(() => {
      if (isOpen) fail();
    });
    return () => {
      isOpen = false;
      clearTimeout(timer);
      if (stream) stop(stream);
    };
  }, []);
  return (
    <View style={style}>
      <video
        ref={picture}
        muted
        playsInline
        style={{ width: "100%", height: "100%", objectFit: "cover" }}
      />
    </View>
  );
}

function readCode(view: HTMLVideoElement, canvas: HTMLCanvasElement): string | undefined {
  const { videoWidth, videoHeight } = view;
  const scale = Math.min(1, LONGEST_SIDE / Math.max(videoWidth, videoHeight));
  const [width, height] = [Math.round(videoWidth * scale), Math.round(videoHeight * scale)];
  if (!(width > 0 && height > 0)) return undefined;
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) return undefined;
  context.drawImage(view, 0, 0, width, height);
  try {
    return decodeQR(context.getImageData(0, 0, width, height));
  } catch {
    // No code in this picture.
    return undefined;
  }
}

function stop(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
