import type { ApiClient } from "../../api/contract";
import type { ProgressListener } from "../../api/http";
import { CoreError } from "../../kernel/CoreError";
import {
  type PreparePrivateImageInput,
  type PrivateImageReferenceV2,
  PrivateImageReferenceV2Schema,
} from "../../messages/images";

export interface GroupAvatarUpload {
  readonly api: Pick<ApiClient, "getPrivateImage" | "preparePrivateImage" | "uploadPrivateImage">;
  readonly input: PreparePrivateImageInput;
  readonly bytes: Uint8Array;
  /** The image that an earlier attempt prepared. */
  readonly mediaId: string | undefined;
  readonly signal: AbortSignal;
  readonly assertCurrent: () => void;
  readonly onPrepared: (mediaId: string) => void;
  readonly onProgress: ProgressListener;
}

export interface StagedGroupAvatar {
  readonly reference: PrivateImageReferenceV2;
  readonly isRetained: boolean;
}

/** Brings the image to the server, or finds it there when an earlier attempt has done so. */
export async function stageGroupAvatar(upload: GroupAvatarUpload): Promise<StagedGroupAvatar> {
  const { api, input, bytes, mediaId, signal, assertCurrent, onPrepared, onProgress } = upload;
  const earlier = mediaId === undefined ? undefined : await resume(upload, mediaId);
  if (earlier) return earlier;
  const prepared = await api.preparePrivateImage(input, signal);
  assertCurrent();
  if (mediaId !== undefined && prepared.mediaId !== mediaId) {
    throw new CoreError("INVALID_RESPONSE", "原上传返回了不同资源，请检查原请求。");
  }
  onPrepared(prepared.mediaId);
  const answer = await api.uploadPrivateImage(prepared.mediaId, bytes, { signal, onProgress });
  assertCurrent();
  return { reference: PrivateImageReferenceV2Schema.parse(answer), isRetained: false };
}

/** Undefined when the image was prepared and never uploaded. */
async function resume(
  { api, signal, assertCurrent }: GroupAvatarUpload,
  mediaId: string,
): Promise<StagedGroupAvatar | undefined> {
  const image = await api.getPrivateImage(mediaId, signal);
  assertCurrent();
  switch (image.state) {
    case "prepared":
      return undefined;
    case "staged": {
      const { state: _state, stagedUntilMs: _until, ...reference } = image;
      return { reference: PrivateImageReferenceV2Schema.parse(reference), isRetained: false };
    }
    case "retained": {
      const { state: _state, ...reference } = image;
      return { reference: PrivateImageReferenceV2Schema.parse(reference), isRetained: true };
    }
    case "processing":
      throw new CoreError("INVALID_GROUP", "图片仍在处理中，请稍后检查原上传。");
    default:
      throw new CoreError("INVALID_GROUP", "原上传已结束，请重新选择图片。");
  }
}
