/** Ways out of the app for a file that it holds. */
export interface FileExportsDoor {
  /** Lets the person choose a folder; undefined when they choose none. */
  readonly chooseFolder: () => Promise<ChosenFolder | undefined>;
  /** Other apps, or the place where a browser puts downloads, can take files. */
  readonly canShare: () => Promise<boolean>;
  /** A copy for other apps, in a folder of the cache directory that is made for it alone. */
  readonly copyToShare: (folder: string, fileName: string) => SharedCopy;
}

export interface ChosenFolder {
  /** The whole content, in the form that `write` takes. */
  readonly read: (uri: string) => Promise<string>;
  readonly create: (fileName: string, contentType: string) => Promise<CreatedFile>;
}

export interface CreatedFile {
  readonly write: (content: string) => Promise<void>;
  readonly remove: () => Promise<void>;
}

export interface SharedCopy {
  readonly fill: (uri: string) => Promise<void>;
  /** Resolves when the person has chosen an app, which begins to read it then, or closed the choice. */
  readonly open: (title: string) => Promise<void>;
  /** With its folder. Succeeds when nothing is there. */
  readonly remove: () => Promise<void>;
}
