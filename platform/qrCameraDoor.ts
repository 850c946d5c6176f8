import type { StyleProp, ViewStyle } from "react-native";

export interface CameraPermission {
  readonly granted: boolean;
  readonly canAskAgain: boolean;
}

export interface CameraPermissionDoor {
  readonly read: () => Promise<CameraPermission>;
  readonly request: () => Promise<CameraPermission>;
  /** Tells that the person has changed it without leaving the app, which only a browser allows. */
  readonly subscribe: (listener: () => void) => () => void;
}

/** The picture of the back camera; every QR code in it is told, again and again while it is seen. */
export interface QrCameraProps {
  readonly onCode: (text: string) => void;
  /** The camera can't be started. */
  readonly onFail: () => void;
  readonly style?: StyleProp<ViewStyle>;
}
