import sharp from "sharp";
import { createApiClient } from "../core/api/apiClient";
import type { ApiClient } from "../core/api/contract";
import { mediaBodyBuffer } from "../core/api/mediaBytes";
import type { AuthSession } from "../core/kernel/signInRecords";
import type {
  PreparePrivateAttachmentInput,
  PrivateAttachmentReference,
} from "../core/messages/attachments";
import type { PrivateImageReference } from "../core/messages/images";
import { TEST_ORIGIN, TEST_PASSWORD, type TestService } from "../e2e/testService";

/** Whom a medium is for. */
export type MediaTarget =
  { recipientUserId: string } | { groupId: string; purpose?: "group-avatar" };

export interface MediaAccount {
  api: ApiClient;
  id: string;
  /** For a device of the messaging library. */
  auth: AuthSession;
  uploadPicture(bytes: Buffer, target: MediaTarget): Promise<PrivateImageReference>;
  upload(
    bytes: Buffer,
    target: MediaTarget,
    type: Pick<PreparePrivateAttachmentInput, "kind" | "contentType">,
  ): Promise<PrivateAttachmentReference>;
}

/** A new account that talks to the service as the app does. */
export async function mediaAccount(
  { fetch }: TestService,
  displayName: string,
): Promise<MediaAccount> {
  const api = createApiClient({
    serverOrigin: TEST_ORIGIN,
    allowInsecureHttp: true,
    fetch,
    uploadTransport: (url, { body, ...init }) =>
      fetch(url, { ...init, body: mediaBodyBuffer(body) }),
  });
  await api.discover();
  const requestId = crypto.randomUUID();
  const auth = await api.register({ requestId, displayName, password: TEST_PASSWORD });
  return {
    api,
    id: auth.im.userId,
    auth,
    async uploadPicture(bytes, target) {
      const { mediaId } = await api.preparePrivateImage({
        ...target,
        clientUploadId: crypto.randomUUID(),
        contentType: "image/jpeg",
        byteLength: bytes.length,
      });
      return api.uploadPrivateImage(mediaId, bytes);
    },
    async upload(bytes, target, type) {
      const { mediaId } = await api.preparePrivateAttachment({
        ...target,
        ...type,
        clientUploadId: crypto.randomUUID(),
        fileName: "as it was",
        byteLength: bytes.length,
      } as PreparePrivateAttachmentInput);
      return api.uploadPrivateAttachment(mediaId, bytes);
    },
  };
}

export function picture(width: number, height: number) {
  return sharp({ create: { width, height, channels: 3, background: "#3a7" } });
}
