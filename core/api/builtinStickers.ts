import { CoreError } from "../kernel/CoreError";
import {
  type PrivateAttachmentReference,
  PrivateAttachmentReferenceSchema,
} from "../messages/attachments";
import {
  type RetainBuiltinStickerInput,
  RetainBuiltinStickerInputSchema,
} from "../messages/stickers";
import type { ApiCore, SignInSession } from "./ApiCore";
import { mediaRequest, sameUploadTarget } from "./mediaTransfers";
import { isMissingRoute } from "./serverFailures";

/** Asks for a sticker that the server already holds; undefined when it holds none. */
export async function retainBuiltinSticker(
  core: ApiCore,
  rawInput: RetainBuiltinStickerInput,
  signal: AbortSignal | undefined,
): Promise<PrivateAttachmentReference | undefined> {
  const input = RetainBuiltinStickerInputSchema.parse(rawInput);
  const { generation } = core;
  const session = core.requireSession();
  if (signal?.aborted) throw new CoreError("REQUEST_CANCELLED", "发送已取消。");
  if (core.lacksBuiltinStickers) return undefined;
  try {
    const reference = await mediaRequest(core, () => ({
      method: "POST",
      path: "/v1/attachments/builtin-sticker",
      body: input,
      schema: PrivateAttachmentReferenceSchema,
      signal,
    }));
    core.assertGeneration(generation, "会话已切换。");
    if (!isAskedSticker(reference, input, session)) {
      throw new CoreError("INVALID_RESPONSE", "服务器返回了其他表情或会话的附件。");
    }
    return reference;
  } catch (failure) {
    if (!isMissingRoute(failure) || core.generation !== generation || signal?.aborted)
      throw failure;
    core.lacksBuiltinStickers = true;
    return undefined;
  }
}

function isAskedSticker(
  reference: PrivateAttachmentReference,
  input: RetainBuiltinStickerInput,
  session: SignInSession,
): boolean {
  const { instanceId } = session.authority;
  return (
    reference.kind === "gif" &&
    reference.sticker?.packId === input.sticker.packId &&
    reference.sticker.stickerId === input.sticker.stickerId &&
    sameUploadTarget(input, reference) &&
    reference.ownerUserId === session.openImUserId &&
    (instanceId === undefined || reference.instanceId === instanceId)
  );
}
