import type { ApiClient } from "../../../core/api/contract";
import type { PrivateAttachmentReference } from "../../../core/messages/attachments";
import { playsType } from "../../../platform/soundPlayer";

export interface VoiceAccess {
  readonly url: string;
  readonly byteLength: number;
  readonly expiresAtMs: number;
}

const COPY_KEPT_MS = 60_000;

/** Firefox records what an older iPhone can't play: there the server hands out a copy that every device plays. */
export async function voiceAccess(
  api: ApiClient,
  attachment: PrivateAttachmentReference,
  signal: AbortSignal,
): Promise<VoiceAccess> {
  if (playsType(attachment.contentType)) {
    const access = await api.getPrivateAttachmentAccess(attachment.mediaId, "original", signal);
    return { ...access, byteLength: attachment.byteLength };
  }
  const { contentType, base64, byteLength } = await api.getPrivateVoicePlayback(attachment, signal);
  const url = `data:${contentType};base64,${base64}`;
  return { url, byteLength, expiresAtMs: Date.now() + COPY_KEPT_MS };
}
