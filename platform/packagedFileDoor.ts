import type { BundledPicture } from "./doors";

/** A picture that comes with the app, as a file that can be read. Undefined when there is none. */
export type PackagedFile = (
  picture: BundledPicture,
) => Promise<{ readonly uri: string; readonly byteLength: number } | undefined>;
