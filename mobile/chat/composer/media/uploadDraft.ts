import type { ApiClient } from "../../../../core/api/contract";
import { productErrorMessage } from "../../../../core/i18n/failureTexts";
import { CoreError } from "../../../../core/kernel/CoreError";
import { PreparePrivateAttachmentInputSchema } from "../../../../core/messages/attachments";
import type { PreparePrivateImageInput } from "../../../../core/messages/images";
import type { MediaDraft } from "../../state/NativeMediaDraftStore";
import type { DraftWork } from "./DraftWork";
import {
  isGone,
  type MediaResource,
  mediaCalls,
  uploadTarget,
  validateResource,
} from "./mediaResource";

type UploadTarget = ReturnType<typeof uploadTarget>;

/**
 * Brings the active draft to the server. Answers whether the server keeps it already, as it does with its own
 * stickers.
 */
export async function uploadDraft(work: DraftWork): Promise<boolean> {
  const { store, canSend } = work;
  const draft = store.getSnapshot();
  if (!draft || !canSend()) return false;
  let id = draft.clientUploadId;
  store.update(id, { phase: "uploading", progress: 0, error: undefined, failure: undefined });
  try {
    if (await retainBuiltin(work, draft)) return true;
    await uploadFile(work, draft, (renamed) => {
      store.update(id, {
        clientUploadId: renamed,
        mediaId: undefined,
        resource: undefined,
        retained: undefined,
      });
      id = renamed;
    });
    return false;
  } catch (cause) {
    const isExpired = cause instanceof CoreError && cause.code === "MEDIA_PREPARATION_EXPIRED";
    const mayBeThere = store.getSnapshot()?.mediaId !== undefined;
    store.update(id, {
      phase: isExpired ? "retryable" : mayBeThere ? "uncertain" : "selected",
      error: productErrorMessage(cause),
      failure: { cause },
    });
    throw cause;
  }
}

/** False when the server has no stickers of its own: then they travel like any GIF. */
async function retainBuiltin(work: DraftWork, draft: MediaDraft): Promise<boolean> {
  const { selection, clientUploadId, mediaId } = draft;
  if (!("bundle" in selection) || mediaId !== undefined) return false;
  const { id: stickerId, packId } = selection.bundle;
  const value = await work.page.api.retainBuiltinSticker(
    { ...uploadTarget(work.conversation), clientUploadId, sticker: { packId, stickerId } },
    work.signal,
  );
  work.assertCurrent();
  if (!value) return false;
  const resource = validateResource(work, { kind: "attachment", value });
  const sticker = value.kind === "gif" ? value.sticker : undefined;
  if (sticker?.packId !== packId || sticker.stickerId !== stickerId) {
    throw new CoreError("INVALID_RESPONSE", "表情资源不匹配。");
  }
  work.store.update(clientUploadId, {
    mediaId: value.mediaId,
    resource,
    phase: "ready",
    retained: true,
    progress: 100,
  });
  return true;
}

async function uploadFile(
  work: DraftWork,
  chosen: MediaDraft,
  rename: (clientUploadId: string) => void,
): Promise<void> {
  const { store, device, signal, assertCurrent } = work;
  const { api } = work.page;
  const { selection } = chosen;
  const ended = timeStages(work);

  const file =
    "bundle" in selection ? await device.nativeStickerSelection(selection.bundle) : selection;
  assertCurrent();
  const content = await device.selectionContent(file);
  assertCurrent();
  ended("read-file");

  let draft = chosen;
  if (chosen.phase === "retryable") {
    if (chosen.mediaId !== undefined) {
      await mediaCalls(api, selection.kind)
        .cancel(chosen.mediaId, signal)
        .catch((failure: unknown) => {
          if (!isGone(failure)) throw failure;
        });
      assertCurrent();
    }
    draft = { ...chosen, clientUploadId: device.randomUuid(), mediaId: undefined };
    rename(draft.clientUploadId);
  }
  const id = draft.clientUploadId;

  const target = uploadTarget(work.conversation);
  const { mediaId } = await prepareNativeMediaUpload(
    api,
    draft,
    target,
    content.byteLength,
    signal,
  );
  store.update(id, { mediaId });
  assertCurrent();
  ended("prepare");

  const options = {
    signal,
    onProgress: (sent: number, total: number) =>
      store.setProgress(id, Math.round((sent / total) * 100)),
  };
  const resource: MediaResource =
    selection.kind === "image"
      ? { kind: "image", value: await api.uploadPrivateImage(mediaId, content, options) }
      : { kind: "attachment", value: await api.uploadPrivateAttachment(mediaId, content, options) };
  assertCurrent();
  validateResource(work, resource);
  ended("upload");
  store.update(id, { resource, phase: "ready", progress: 100 });
}

/** Tells how long each stage took since the one before it. */
export function timeStages({ device }: Pick<DraftWork, "device">): (stage: string) => void {
  let start = performance.now();
  return (stage) => {
    device.mediaSendTiming(stage, start);
    start = performance.now();
  };
}

/** Announces an upload. Announcing the same one again has to give the same media. */
export async function prepareNativeMediaUpload(
  api: Pick<ApiClient, "preparePrivateImage" | "preparePrivateAttachment">,
  { clientUploadId, selection, mediaId }: MediaDraft,
  target: UploadTarget,
  byteLength: number,
  signal: AbortSignal,
): Promise<{ mediaId: string; uploadExpiresAtMs: number }> {
  const { kind, contentType, fileName, sticker } = selection as typeof selection & {
    sticker?: unknown;
  };
  const upload = { ...target, clientUploadId, byteLength };
  const prepared =
    kind === "image"
      ? await api.preparePrivateImage({ ...upload, contentType: imageType(contentType) }, signal)
      : await api.preparePrivateAttachment(
          PreparePrivateAttachmentInputSchema.parse({
            ...upload,
            fileName,
            kind,
            contentType,
            ...(sticker !== undefined && { sticker }),
          }),
          signal,
        );
  if (mediaId !== undefined && prepared.mediaId !== mediaId) {
    throw new CoreError("INVALID_RESPONSE", "上传准备返回了其他资源，请核对原上传结果。");
  }
  return prepared;
}

const imageType = (contentType: string): PreparePrivateImageInput["contentType"] =>
  contentType === "image/png" || contentType === "image/webp" ? contentType : "image/jpeg";
