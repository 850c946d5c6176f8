import type { PrivateStickerIdentity } from "../../../core/messages/stickers";
import type { NativeSticker } from "./stickers";

/** One media file on the device. Whoever holds it gives it on or disposes of it. */
export interface MediaSelection {
  readonly uri: string;
  readonly fileName: string;
  readonly contentType: string;
  readonly byteLength: number;
  readonly kind: "image" | "video" | "gif" | "file" | "voice";
  /** The file is the app's own copy and may be deleted. */
  readonly owned?: boolean | undefined;
  /** Of a recording. */
  readonly durationMs?: number | undefined;
  readonly sticker?: PrivateStickerIdentity | undefined;
}

/** A sticker of the app that waits to be sent; its file is looked up when it is needed. */
export interface StickerSelection {
  readonly kind: "gif";
  readonly bundle: NativeSticker;
  readonly fileName: string;
  readonly contentType: "image/gif";
  readonly sticker: PrivateStickerIdentity;
}
