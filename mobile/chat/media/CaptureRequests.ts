import { Subscribable } from "../../../lib/subscribable";
import type { CaptureKind, PickedFile } from "../../../platform/pickedFile";

/** A photo or a film that somebody waits for. */
export interface CaptureRequest {
  readonly kind: CaptureKind;
  /** Without a file the person took nothing. */
  readonly finish: (taken?: PickedFile) => void;
  readonly fail: () => void;
}

/** Where the device has no camera app, whoever asks for a picture waits here for the screen that takes it. */
export class CaptureRequests extends Subscribable<CaptureRequest | undefined> {
  constructor() {
    super(undefined);
  }

  open(kind: CaptureKind, signal: AbortSignal): Promise<PickedFile | undefined> {
    return new Promise((resolve, reject) => {
      const end = (settle: () => void) => {
        signal.removeEventListener("abort", leave);
        if (this.getSnapshot() === request) this.publish(undefined);
        settle();
      };
      const leave = () => end(() => resolve(undefined));
      const request: CaptureRequest = {
        kind,
        finish: (taken) => end(() => resolve(taken)),
        fail: () => end(() => reject(new Error("The camera could not be opened"))),
      };
      signal.addEventListener("abort", leave);
      this.publish(request);
      if (signal.aborted) leave();
    });
  }
}
