import { CoreError, MAX_AVATAR_BYTES } from "../../../core/index";
import { photoLibrary } from "../../../platform/photoLibrary";
import type { MediaSelection, StickerSelection } from "./MediaSelection";

const PHOTO_TYPES = ["image/jpeg", "image/png", "image/webp"];

const refused = (message: string) => new CoreError("INVALID_MESSAGE", message);

/** Lets the person choose one photo; undefined when they choose none. Whoever gets it disposes of it. */
export async function chooseNativeMedia(_kind: "image"): Promise<MediaSelection | undefined> {
  const photo = await photoLibrary.pick().catch(() => {
    throw refused("系统相册未能完成选择。请检查照片与视频权限，或重新选择文件。");
  });
  if (!photo) return undefined;
  const selection: MediaSelection = {
    uri: photo.uri,
    fileName: photo.fileName ?? "image.jpg",
    contentType: photo.contentType ?? "image/jpeg",
    byteLength: photo.byteLength,
    kind: "image",
    owned: photo.isCopy,
  };
  if (PHOTO_TYPES.includes(selection.contentType)) return selection;
  disposeSelection(selection);
  throw refused("请选择 JPEG、PNG 或 WebP 静态图片。GIF 请从表情面板选择。");
}

export async function avatarBase64({ kind, uri, byteLength }: MediaSelection): Promise<string> {
  if (kind !== "image" || byteLength > MAX_AVATAR_BYTES) {
    throw refused("头像请选择 5 MB 以内的 JPEG、PNG 或 WebP 图片。");
  }
  return photoLibrary.readBase64(uri);
}

/** Deletes the file of a selection that nobody needs any more, when the file is the app's own. */
export function disposeSelection(selection: MediaSelection | StickerSelection | undefined): void {
  if (!selection || !("owned" in selection) || !selection.owned) return;
  // A file that stays behind is the system's to clear, as everything in its cache.
  photoLibrary.remove(selection.uri).catch(() => undefined);
}
