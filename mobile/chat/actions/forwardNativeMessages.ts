import type { ApiClient } from "../../../core/api/contract";
import type { AttachmentMessage, ImageMessage } from "../../../core/messages/chatMessage";
import {
  type ForwardOptions,
  type ForwardResult,
  forwardMessages,
} from "../../../core/session/forwarding";
import { digest } from "../../../platform/digest";
import { readFileBytes } from "../../../platform/fileBytes";
import { downloadPrivateToCache } from "../media/privateFiles";

export interface ForwardNativeOptions extends ForwardOptions {
  readonly api: ForwardOptions["api"] &
    Pick<ApiClient, "getPrivateImageAccess" | "getPrivateAttachmentAccess">;
}

/** Sends copies of messages to a chat; media goes through this device, as its reader may differ. */
export const forwardNativeMessages = (options: ForwardNativeOptions): Promise<ForwardResult> =>
  forwardMessages(options, (message) => readMedia(options, message), digest.randomUuid);

async function readMedia(
  options: ForwardNativeOptions,
  message: ImageMessage | AttachmentMessage,
): Promise<Uint8Array> {
  const { signal, scopeKey } = options;
  const { url, fileName, byteLength } = await locate(options, message);
  const file = await downloadPrivateToCache(url, fileName, byteLength, signal, scopeKey);
  try {
    return await readFileBytes(file.uri);
  } finally {
    // What is left lies in the cache, which the system clears.
    await file.cleanup().catch(() => undefined);
  }
}

async function locate(
  { api, signal }: ForwardNativeOptions,
  message: ImageMessage | AttachmentMessage,
) {
  if (message.kind === "image") {
    const { mediaId, full } = message.image;
    const { url } = await api.getPrivateImageAccess(mediaId, "full", signal);
    return { url, fileName: "forward-image.webp", byteLength: full.byteLength };
  }
  const { mediaId, fileName, byteLength } = message.attachment;
  const { url } = await api.getPrivateAttachmentAccess(mediaId, "original", signal);
  return { url, fileName, byteLength };
}
