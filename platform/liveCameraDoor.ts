import type { StyleProp, ViewStyle } from "react-native";
import type { CaptureKind, PickedFile } from "./pickedFile";

export interface LiveCameraProps {
  readonly kind: CaptureKind;
  /** Gets what the shutter does; undefined until the picture is there. */
  readonly onReady: (shutter: LiveCameraShutter) => void;
  /** Without a file the film ended before its first picture. */
  readonly onTaken: (file: PickedFile | undefined) => void;
  /** There is no camera, or the person refused it. */
  readonly onFail: () => void;
  readonly style: StyleProp<ViewStyle>;
}

/** Takes a photo; or starts a film, and ends it. A film also ends by itself before it gets too long to be sent. */
export interface LiveCameraShutter {
  readonly press: () => void;
}
