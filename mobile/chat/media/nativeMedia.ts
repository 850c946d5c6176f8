import { appState } from "../../../platform/appState";
import { camera } from "../../../platform/camera";
import { documents } from "../../../platform/documents";
import { fileToSend, readFileBase64, readFileBytes, removeFile } from "../../../platform/fileBytes";
import { microphone } from "../../../platform/microphone";
import { photoLibrary } from "../../../platform/photoLibrary";
import { CaptureRequests } from "./CaptureRequests";
import { createNativeMedia } from "./createNativeMedia";

/** Followed by the screen that takes pictures where the device has no camera app. */
export const captureRequests = new CaptureRequests();

export const {
  avatarBase64,
  captureNativeMedia,
  chooseNativeImages,
  chooseNativeMedia,
  disposeSelection,
  interruptedCapture,
  requestNativeRecordingPermission,
  selectionBytes,
  selectionContent,
} = createNativeMedia({
  photoLibrary,
  documents,
  camera,
  captures: captureRequests,
  microphone,
  appState,
  readFileBytes,
  fileToSend,
  readFileBase64,
  removeFile,
});
