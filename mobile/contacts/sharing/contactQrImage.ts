import { CoreError } from "../../../core/kernel/CoreError";
import { type ContactQr, contactQrPayload } from "../../../core/social/contacts/contactQr";
import type { PictureSharingDoor } from "../../../platform/pictureSharingDoor";
import { qrImage } from "./qrImage";

const SIZE = { module: 6, margin: 24 };
const GIF_ADDRESS = /^data:image\/gif;base64,([A-Za-z0-9+/=]+)$/;

/** The code by which others find a person. Throws when one of the fields can't stand in it. */
export function createContactQr(person: Omit<ContactQr, "type" | "version">): string {
  const image = qrImage(contactQrPayload(person), SIZE);
  if (image === undefined) throw new Error("The code can't hold so much text");
  return image;
}

/** Hands the picture of a code to other apps, which may read its file until this one starts again. */
export async function shareContactQr(
  image: string,
  signal: AbortSignal,
  sharing: PictureSharingDoor,
  randomUuid: () => string,
): Promise<void> {
  const base64 = GIF_ADDRESS.exec(image)?.[1];
  if (base64 === undefined || !(await sharing.available())) {
    throw new CoreError("INVALID_MESSAGE", "此设备暂时无法分享二维码。");
  }
  if (signal.aborted) return;
  const path = sharing.pathOf(`velmar-contact-qr-${randomUuid()}.gif`);
  try {
    await sharing.write(path, base64);
    if (signal.aborted) await sharing.remove(path);
    else await sharing.share(path, "image/gif");
  } catch (error) {
    await sharing.remove(path);
    throw error;
  }
}
