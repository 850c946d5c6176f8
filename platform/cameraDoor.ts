import type { CaptureKind, PickedFile } from "./pickedFile";

export interface CameraDoor {
  /** Asks for the permission where the system may still ask; false when it is refused. */
  readonly allow: () => Promise<boolean>;
  /**
   * Opens the camera of the system; undefined when the person takes nothing. Absent where there is none: the
   * app then shows the picture itself, with `LiveCamera`.
   */
  readonly capture: ((kind: CaptureKind) => Promise<PickedFile | undefined>) | undefined;
}

export const LONGEST_FILM_SECONDS = 600;
