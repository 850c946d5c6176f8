import type { CaptureKind, PickedFile } from "./pickedFile";

export interface PhotoLibraryDoor {
  /** Lets the person choose, in an order of their own; none when they choose none. Not every device holds them to `most`. */
  readonly pick: (kind: CaptureKind, most: number) => Promise<readonly PickedFile[]>;
}
