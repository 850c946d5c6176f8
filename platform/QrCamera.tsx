import { Camera, CameraView } from "expo-camera";
import type { CameraPermissionDoor, QrCameraProps } from "./qrCameraDoor";

export const cameraPermission: CameraPermissionDoor = {
  read: () => Camera.getCameraPermissionsAsync(),
  request: () => Camera.requestCameraPermissionsAsync(),
  subscribe: () => () => undefined,
};

export function QrCamera({ onCode, onFail, style }: QrCameraProps) {
  return (
    <CameraView
      style={style}
      facing="back"
      mode="picture"
      barcodeScannerSettings={{ barcodeTypes: ["qr"] }}
      onBarcodeScanned={({ data }) => onCode(data)}
      onMountError={onFail}
    />
  );
}
