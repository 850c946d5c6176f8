import decodeQR from "qr/decode.js";
import { useEffectEvent } from "react";
import { BrowserCamera, stopCamera } from "./BrowserCamera";
import type { CameraPermission, CameraPermissionDoor, QrCameraProps } from "./qrCameraDoor";

const REFUSED: CameraPermission = { granted: false, canAskAgain: false };

/** Not every browser tells; those that don't are asked when the picture starts. */
async function readStatus(): Promise<PermissionStatus | undefined> {
  try {
    return await navigator.permissions.query({ name: "camera" as PermissionName });
  } catch {
    return undefined;
  }
}

export const cameraPermission: CameraPermissionDoor = {
  async read() {
    const status = await readStatus();
    return { granted: status?.state === "granted", canAskAgain: status?.state !== "denied" };
  },
  async request() {
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video: true });
      stopCamera(stream);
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
  const tell = useEffectEvent(onCode);
  const look = (view: HTMLVideoElement) => {
    const canvas = document.createElement("canvas");
    let timer: ReturnType<typeof setTimeout>;
    const lookAgain = () => {
      timer = setTimeout(() => {
        const text = readCode(view, canvas);
        lookAgain();
        if (text !== undefined) tell(text);
      }, BETWEEN_LOOKS_MS);
    };
    lookAgain();
    return () => clearTimeout(timer);
  };
  return (
    <BrowserCamera
      constraints={{ video: { facingMode: "environment" } }}
      fit="cover"
      onPicture={look}
      onFail={onFail}
      style={style}
    />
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
