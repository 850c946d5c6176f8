import type { CaptureKind, PickedFile } from "./pickedFile";

/** What is to be taken, and for which chat of which account. */
export interface ChatCapture {
  readonly kind: CaptureKind;
  readonly scopeKey: string;
  readonly conversationId: string;
}

export interface CameraDoor {
  /** Asks for the permission where the system may still ask; false when it is refused. */
  readonly allow: () => Promise<boolean>;
  /**
   * Opens the camera of the system; undefined when the person takes nothing. Absent where there is none: the
   * app then shows the picture itself, with `LiveCamera`.
   */
  readonly capture: ((wanted: ChatCapture) => Promise<PickedFile | undefined>) | undefined;
  /** What was taken although the system had ended the app meanwhile, as it does for memory. Told once. */
  readonly interrupted?: () => Promise<(ChatCapture & { readonly file: PickedFile }) | undefined>;
}
