import { CoreError } from "../kernel/CoreError";
import { groupId as groupIdField, uuid } from "../kernel/fields";
import { type PrivateVoicePlayback, PrivateVoicePlaybackSchema } from "../messages/attachments";
import { PrivateImageReferenceV2Schema } from "../messages/images";
import type { ApiCore } from "./ApiCore";
import { retainBuiltinSticker } from "./builtinStickers";
import type { MediaLocation, MediaOperations } from "./contract";
import { attachmentFamily, imageFamily } from "./mediaFamilies";
import { MIN_TRANSFER_TIMEOUT_MS, mediaRequest, mediaTransfers } from "./mediaTransfers";
import { sessionRequest } from "./transport";
import { assertSameInstance, readPrivateVideoPlayback } from "./videoPlayback";

export function mediaOperations(core: ApiCore): MediaOperations {
  const images = mediaTransfers(core, imageFamily);
  const attachments = mediaTransfers(core, attachmentFamily);
  return {
    preparePrivateImage: images.prepare,
    uploadPrivateImage: images.upload,
    getPrivateImage: images.inspect,
    retainPrivateImage: images.retain,
    cancelPrivateImage: images.cancel,
    getPrivateImageAccess: images.access,
    getGroupAvatar: async (groupId, signal) => {
      const reference = await mediaRequest(core, () => ({
        method: "GET",
        path: `/v1/media/groups/${encodeURIComponent(groupIdField.parse(groupId))}/avatar`,
        schema: PrivateImageReferenceV2Schema,
        signal,
      }));
      if (reference.groupId !== groupId) {
        throw new CoreError("INVALID_RESPONSE", "服务器返回了其他群组的头像。");
      }
      return reference;
    },

    preparePrivateAttachment: attachments.prepare,
    uploadPrivateAttachment: attachments.upload,
    getPrivateAttachment: attachments.inspect,
    retainPrivateAttachment: attachments.retain,
    cancelPrivateAttachment: attachments.cancel,
    getPrivateAttachmentAccess: attachments.access,
    retainBuiltinSticker: (input, signal) => retainBuiltinSticker(core, input, signal),
    getPrivateVoicePlayback: (reference, signal) => readVoicePlayback(core, reference, signal),
    readPrivateVideoPlayback: (reference, receive, signal) =>
      readPrivateVideoPlayback(core, reference, receive, signal),
  };
}

function readVoicePlayback(
  core: ApiCore,
  reference: MediaLocation,
  signal: AbortSignal | undefined,
): Promise<PrivateVoicePlayback> {
  return sessionRequest(
    core,
    "会话已切换，已丢弃语音。",
    (session) => {
      assertSameInstance(session, reference, "此语音不属于当前实例。");
      return {
        method: "POST",
        path: `/v1/attachments/${uuid.parse(reference.mediaId)}/voice-playback`,
        schema: PrivateVoicePlaybackSchema,
        signal,
        timeoutMs: Math.max(core.timeoutMs, MIN_TRANSFER_TIMEOUT_MS),
        expectedInstance: reference.instanceId,
      };
    },
    (playback) => {
      if (playback.instanceId !== reference.instanceId || playback.mediaId !== reference.mediaId) {
        throw new CoreError("INVALID_RESPONSE", "语音播放副本不属于当前附件。");
      }
    },
  );
}
