import type { AttachmentMessage, ImageMessage } from "../../../../core/messages/chatMessage";
import type { Size } from "./imageGeometry";

/** The size of a picture in a chat, in a window of a width. Undefined for what has no picture. */
export function mediaBox(
  message: ImageMessage | AttachmentMessage,
  windowWidth: number,
): Size | undefined {
  if (message.kind === "image") return box(message.image.full, 290, 360, windowWidth);
  const { attachment } = message;
  if (attachment.kind === "video") return box(attachment, 290, 360, windowWidth);
  return attachment.kind === "gif" ? box(attachment, 184, 220, windowWidth) : undefined;
}

/** A strip is cut to this, so that it can be seen, pressed, and carry its time. */
const SMALLEST = { width: 96, height: 48 };

function box(picture: Size, widest: number, highest: number, windowWidth: number): Size {
  const ratio = picture.width / picture.height;
  const width = Math.min(widest, 0.7 * windowWidth, highest * ratio);
  return {
    width: Math.max(SMALLEST.width, width),
    height: Math.max(SMALLEST.height, width / ratio),
  };
}
