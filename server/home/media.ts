import { copyFile, stat } from "node:fs/promises";
import { resolve } from "node:path";
import { z } from "zod";
import { PreparePrivateAttachmentInputSchema } from "../../core/messages/attachments";
import { PreparePrivateImageInputSchema } from "../../core/messages/images";
import { RetainBuiltinStickerInputSchema } from "../../core/messages/stickers";
import { parseGroupAvatarFaceUrl } from "../../core/social/groupPhotoPointer";
import { HomeError } from "../failures";
import { fileAnswer, mediaAddress, readAtAddress } from "./mediaAddresses";
import {
  changeMedia,
  type MediaFamily,
  type MediaInput,
  mediaMetadata,
  mediaReference,
  ownMedia,
  prepareMedia,
  readableMedia,
  removeMediaFiles,
  retainMedia,
} from "./mediaItems";
import { receiveMedia } from "./mediaUploads";
import { playbackCopy } from "./playbackCopies";
import { accountRoute, type HomeRequest, openRoute, type Route, readBody } from "./route";

const STICKERS = resolve(__dirname, "../../assets/stickers");

export const mediaRoutes: Route[] = [
  accountRoute("GET", "/v1/media/groups/:id/avatar", ({ hub, account, params }) => {
    const group = hub.tables.group.get(params.id ?? "");
    const photo = group && parseGroupAvatarFaceUrl(group.faceURL, group.createTime);
    if (!photo) throw new HomeError(404, "MEDIA_NOT_FOUND");
    const mediaId = photo.mediaId.toLowerCase();
    return mediaReference(hub, mediaId, readableMedia(hub, account.userID, "image", mediaId));
  }),
  accountRoute("POST", "/v1/attachments/builtin-sticker", async (request) => {
    const { sticker, ...input } = await readBody(request, RetainBuiltinStickerInputSchema);
    const { hub, account } = request;
    const path = resolve(STICKERS, `${sticker.stickerId}.gif`);
    const file = hub.switches.withoutBuiltinStickers
      ? undefined
      : await stat(path).catch(() => undefined);
    if (!file) throw new HomeError(404, "NOT_FOUND");
    const { mediaId, media } = prepareMedia(hub, account.userID, "attachment", {
      ...input,
      kind: "gif",
      contentType: "image/gif",
      // As the app names one that it uploads itself.
      fileName: `${sticker.packId}--${sticker.stickerId}.gif`,
      byteLength: file.size,
      sticker,
    });
    if (media.state !== "retained") {
      await receiveMedia(hub, mediaId, (received) => copyFile(path, received));
    }
    request.assertSignedIn();
    return mediaReference(hub, mediaId, retainMedia(hub, mediaId));
  }),
  ...familyRoutes("image", "/v1/media", "/v1/media/images", ["full", "thumbnail"]),
  ...familyRoutes("attachment", "/v1/attachments", "/v1/attachments", ["original", "preview"]),
  accountRoute("POST", "/v1/attachments/:id/voice-playback", async (request) => {
    const { hub, account } = request;
    const mediaId = idOf(request);
    const copy = await playbackCopy(hub, account.userID, mediaId, "voice");
    return {
      instanceId: hub.shownInstanceId,
      mediaId,
      contentType: "audio/mp4",
      byteLength: copy.size,
      base64: Buffer.from(await copy.arrayBuffer()).toString("base64"),
    };
  }),
  accountRoute("POST", "/v1/attachments/:id/video-playback", async (request) => {
    const mediaId = idOf(request);
    const copy = await playbackCopy(request.hub, request.account.userID, mediaId, "video");
    const answer = fileAnswer(copy, "video/mp4");
    answer.headers.set("X-Velmar-Media-Id", mediaId);
    return answer;
  }),
  openRoute("GET", "/v1/media-files/:id/:variant", readAtAddress),
];

function idOf({ params }: HomeRequest): string {
  return params.id?.toLowerCase() ?? "";
}

function familyRoutes(
  family: MediaFamily,
  path: string,
  preparePath: string,
  variants: readonly [string, string],
): Route[] {
  const input: z.ZodType<MediaInput, z.ZodTypeDef, unknown> =
    family === "image" ? PreparePrivateImageInputSchema : PreparePrivateAttachmentInputSchema;
  return [
    accountRoute("POST", preparePath, async (request) => {
      const { hub, account } = request;
      const wanted = await readBody(request, input);
      const { mediaId, media } = prepareMedia(hub, account.userID, family, wanted);
      const { state, uploadExpiresAtMs } = media;
      const uploadToken = state === "prepared" && hub.signer.sign("upload", mediaId);
      return { mediaId, uploadExpiresAtMs, ...(uploadToken ? { uploadToken } : undefined) };
    }),
    openRoute("POST", `${path}/:id/content`, async (request) => {
      const { hub, headers } = request;
      const mediaId = idOf(request);
      const token = headers.get("authorization")?.replace(/^Bearer /, "") ?? "";
      if (!hub.signer.verify(token, "upload", mediaId)) throw new HomeError(401, "AUTH_REQUIRED");
      const media = hub.tables.media.get(mediaId);
      if (media?.family !== family) throw new HomeError(404, "MEDIA_NOT_FOUND");
      const received = await receiveMedia(hub, mediaId, (path, signal) =>
        request.saveBody(path, Number(media.input.byteLength), signal),
      );
      return mediaReference(hub, mediaId, received);
    }),
    accountRoute("GET", `${path}/:id`, (request) => {
      const { hub, account } = request;
      const mediaId = idOf(request);
      return mediaMetadata(hub, mediaId, ownMedia(hub, account.userID, family, mediaId));
    }),
    accountRoute("POST", `${path}/:id/retain`, (request) => {
      const { hub, account } = request;
      const mediaId = idOf(request);
      ownMedia(hub, account.userID, family, mediaId);
      retainMedia(hub, mediaId);
      return undefined;
    }),
    accountRoute("POST", `${path}/:id/cancel`, async (request) => {
      const { hub, account } = request;
      const mediaId = idOf(request);
      const { state } = ownMedia(hub, account.userID, family, mediaId);
      if (state === "retained") throw new HomeError(409, "MEDIA_RETAINED");
      changeMedia(hub, mediaId, { state: "cancelled" });
      hub.save();
      await removeMediaFiles(hub, mediaId);
      return undefined;
    }),
    accountRoute("POST", `${path}/:id/access`, async (request) => {
      const { variant } = await readBody(request, z.object({ variant: z.enum(variants) }));
      return mediaAddress(request, family, idOf(request), variant);
    }),
  ];
}
