export interface PickedPhoto {
  readonly uri: string;
  readonly fileName: string | undefined;
  readonly contentType: string | undefined;
  readonly byteLength: number;
  /** The app's own copy, which it may remove. */
  readonly isCopy: boolean;
}

export interface PhotoLibraryDoor {
  /** Lets the person choose one photo; undefined when they choose none. */
  readonly pick: () => Promise<PickedPhoto | undefined>;
  readonly readBase64: (uri: string) => Promise<string>;
  /** Succeeds when nothing is there. */
  readonly remove: (uri: string) => Promise<void>;
}
