/** A file that the person chose or made just now. */
export interface PickedFile {
  readonly uri: string;
  readonly fileName: string | undefined;
  readonly contentType: string | undefined;
  readonly byteLength: number;
  /** The app's own copy, which it may remove. */
  readonly isCopy: boolean;
}

export type CaptureKind = "image" | "video";
