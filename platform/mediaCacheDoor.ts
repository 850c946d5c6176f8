/** Fetched media that stay in the cache directory, by paths below it: "previews/a.webp". */
export interface MediaCacheDoor {
  readonly available: boolean;
  /** The names in a folder that ends with "/"; it is made when it is missing. */
  readonly list: (folder: string) => Promise<readonly string[]>;
  /** Takes the file of a private download over, and gives the address that it has now. */
  readonly adopt: (uri: string, path: string) => Promise<string>;
  /** What a view can show; undefined when it is known that the file has gone. */
  readonly addressOf: (path: string) => Promise<string | undefined>;
  /** Succeeds when nothing is there. */
  readonly remove: (path: string) => Promise<void>;
  /** Removes a folder with everything in it. */
  readonly clear: (folder: string) => Promise<void>;
  /** Whether an address leads to a file of this device, and not to a server. */
  readonly isFile: (uri: string) => boolean;
}
