import type { CaptureKind, PickedFile } from "./pickedFile";

export interface PhotoLibraryDoor {
  /** Lets the person choose up to so many, in an order of their own; none when they choose none. */
  readonly pick: (kind: CaptureKind, most: number) => Promise<readonly PickedFile[]>;
}
