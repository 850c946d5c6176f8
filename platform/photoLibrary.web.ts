import { pickBrowserFiles } from "./browserFiles";
import type { PhotoLibraryDoor } from "./photoLibraryDoor";

/** Safari turns a photo of another type, as iPhones take them, into the first of these that it can write. */
const PHOTOS = "image/jpeg,image/png,image/webp";

export const photoLibrary: PhotoLibraryDoor = {
  pick: (kind, most) => pickBrowserFiles(kind === "image" ? PHOTOS : "video/*", most),
};
