import { browserFile, pickBrowserFiles } from "./browserFiles";
import type { PhotoLibraryDoor } from "./photoLibraryDoor";

/** Safari turns a photo of another type, as iPhones take them, into the first of these that it can write. */
const PHOTOS = "image/jpeg,image/png,image/webp";

export const photoLibrary: PhotoLibraryDoor = {
  pick: (kind, most) =>
    kind === "image"
      ? pickBrowserFiles(PHOTOS, most)
      : pickBrowserFiles("video/*", most, (film) => browserFile(asMp4(film))),
};

/** Films of an iPhone are QuickTime: an MP4 in all but the name that its ninth to twelfth byte say. */
function asMp4(film: File): File {
  if (film.type !== "video/quicktime") return film;
  const parts = [film.slice(0, 8), "isom", film.slice(12)];
  return new File(parts, film.name, { type: "video/mp4" });
}
