/** Hands a picture that the app has made to other apps, through a file that stays until the app starts again. */
export interface PictureSharingDoor {
  readonly available: () => Promise<boolean>;
  readonly pathOf: (name: string) => string;
  readonly write: (path: string, base64: string) => Promise<void>;
  /** Resolves when the person has chosen an app, which begins to read it then, or closed the choice. */
  readonly share: (path: string, contentType: string) => Promise<void>;
  /** Succeeds when nothing is there. */
  readonly remove: (path: string) => Promise<void>;
}
