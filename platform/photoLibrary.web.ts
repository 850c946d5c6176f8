import { pickBrowserFiles } from "./browserFiles";
import type { PhotoLibraryDoor } from "./photoLibraryDoor";

export const photoLibrary: PhotoLibraryDoor = {
  pick: (kind, most) => pickBrowserFiles(`${kind}/*`, most),
};
