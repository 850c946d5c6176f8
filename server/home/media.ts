import { readFile } from "node:fs/promises";
import { resolve } from "node:path";
import { z } from "zod";
import {
  MAX_PRIVATE_ATTACHMENT_BYTES,
  MAX_PRIVATE_IMAGE_BYTES,
  PreparePrivateAttachmentInputSchema,
  PreparePrivateImageInputSchema,
  parseGroupAvatarFaceUrl,
  RetainBuiltinStickerInputSchema,
} from "../../core/index";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import type { MediaRow } from "../store/records";
import {
  changeMedia,
  isExpired,
  type MediaFamily,
  type MediaInput,
  mediaMetadata,
  mediaReference,
  ownMedia,
  prepareMedia,
  readableMedia,
  removeMediaFiles,
  retainMedia,
  stageMedia,
} from "./mediaItems";
import { gifRendition, imageRenditions, UnreadableMedia } from "./renditions";
import { accountRoute, type HomeRequest, openRoute, type Route, readBody } from "./route";

const GRANT_LIFE_MS = 30_000;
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
    const fileName = `${sticker.stickerId}.gif`;
    const bytes = hub.switches.withoutBuiltinStickers
      ? undefined
      : await readFile(resolve(STICKERS, fileName)).catch(() => undefined);
    if (!bytes) throw new HomeError(404, "NOT_FOUND");
    const { mediaId, media } = prepareMedia(hub, account.userID, "attachment", {
      ...input,
      kind: "gif",
      contentType: "image/gif",
      fileName,
      byteLength: bytes.length,
      sticker,
    });
    if (media.state === "prepared") await process(hub, mediaId, media, bytes);
    return mediaReference(hub, mediaId, retainMedia(hub, mediaId));
  }),
  ...familyRoutes("image", "/v1/media", "/v1/media/images", ["full", "thumbnail"]),
  ...familyRoutes("attachment", "/v1/attachments", "/v1/attachments", ["original", "preview"]),
  openRoute("GET", "/v1/media-files/:id/:variant", readFileWithGrant),
];

function familyRoutes(
  family: MediaFamily,
  path: string,
  preparePath: string,
  variants: readonly [string, string],
): Route[] {
  const input: z.ZodType<MediaInput, z.ZodTypeDef, unknown> =
    family === "image" ? PreparePrivateImageInputSchema : PreparePrivateAttachmentInputSchema;
  const idOf = ({ params }: HomeRequest) => params.id?.toLowerCase() ?? "";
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
      const limit = family === "image" ? MAX_PRIVATE_IMAGE_BYTES : MAX_PRIVATE_ATTACHMENT_BYTES;
      const bytes = await request.readBytes(limit);
      const media = hub.tables.media.get(mediaId);
      if (media?.family !== family) throw new HomeError(404, "MEDIA_NOT_FOUND");
      if (media.state !== "prepared") throw new HomeError(401, "AUTH_REQUIRED");
      if (isExpired(hub, media)) throw new HomeError(410, "MEDIA_EXPIRED");
      return mediaReference(hub, mediaId, await process(hub, mediaId, media, bytes));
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
      await removeMediaFiles(hub, mediaId);
      return undefined;
    }),
    accountRoute("POST", `${path}/:id/access`, async (request) => {
      const { hub, account, session, origin } = request;
      const mediaId = idOf(request);
      const { variant } = await readBody(request, z.object({ variant: z.enum(variants) }));
      readableMedia(hub, account.userID, family, mediaId);
      const expiresAtMs = Math.min(hub.now() + GRANT_LIFE_MS, session.expiresAt);
      const signature = hub.signer.sign("read", mediaId, variant, expiresAtMs);
      const file = `${origin}/v1/media-files/${mediaId}/${variant}`;
      return { url: `${file}?until=${expiresAtMs}&signature=${signature}`, expiresAtMs };
    }),
  ];
}

/** The address itself carries the right to read, for as long as it says. */
async function readFileWithGrant({ hub, params, query }: HomeRequest): Promise<Response> {
  const { id = "", variant = "" } = params;
  const until = Number(query.get("until"));
  const isGranted = hub.signer.verify(query.get("signature") ?? "", "read", id, variant, until);
  if (!isGranted || until <= hub.now()) throw new HomeError(403, "MEDIA_FORBIDDEN");
  const bytes = await hub.blobs.read(`${id}.${variant}`);
  if (!bytes) throw new HomeError(404, "MEDIA_NOT_FOUND");
  const media = hub.tables.media.get(id);
  const type = variant === "original" ? String(media?.input.contentType) : "image/webp";
  return new Response(bytes as BodyInit, {
    headers: {
      "Content-Type": type,
      "Content-Length": String(bytes.length),
      // A file from another person must never run as a page of this server.
      "Content-Security-Policy": "sandbox; default-src 'none'",
      "X-Content-Type-Options": "nosniff",
    },
  });
}

/** Makes what the client will show, and keeps it. The upload can't be repeated from here on. */
async function process(
  hub: Hub,
  mediaId: string,
  { input, family }: MediaRow,
  bytes: Uint8Array,
): Promise<MediaRow> {
  changeMedia(hub, mediaId, { state: "processing" });
  hub.save();
  try {
    if (bytes.length !== input.byteLength) throw new UnreadableMedia();
    const made = await (family === "image" ? makeImage(bytes) : makeAttachment(input, bytes));
    for (const [variant, content] of Object.entries(made.files)) {
      await hub.blobs.write(`${mediaId}.${variant}`, content);
    }
    if (hub.tables.media.get(mediaId)?.state === "processing") {
      return stageMedia(hub, mediaId, made.facts);
    }
    // It was cancelled meanwhile.
    await removeMediaFiles(hub, mediaId);
    throw new HomeError(410, "MEDIA_EXPIRED");
  } catch (error) {
    if (error instanceof HomeError) throw error;
    changeMedia(hub, mediaId, { state: "failed" });
    hub.save();
    await removeMediaFiles(hub, mediaId);
    if ((error as NodeJS.ErrnoException).code === "ENOSPC") {
      throw new HomeError(507, "MEDIA_STORAGE_FULL");
    }
    if (!(error instanceof UnreadableMedia)) throw error;
    throw new HomeError(422, `MEDIA_INVALID_${family === "image" ? "IMAGE" : "ATTACHMENT"}`);
  }
}

interface Made {
  files: Record<string, Uint8Array>;
  facts: Record<string, unknown>;
}

async function makeImage(bytes: Uint8Array): Promise<Made> {
  const { full, thumbnail } = await imageRenditions(bytes);
  return {
    files: { full: full.bytes, thumbnail: thumbnail.bytes },
    facts: { full: full.facts, thumbnail: thumbnail.facts },
  };
}

async function makeAttachment(input: MediaRow["input"], bytes: Uint8Array): Promise<Made> {
  const { kind, contentType, byteLength, sticker } = input;
  const facts = { kind, contentType, byteLength };
  if (kind === "file") return { files: { original: bytes }, facts };
  if (kind !== "gif") throw new UnreadableMedia("Sound and film are not taken yet");
  const gif = await gifRendition(bytes);
  return {
    files: { original: bytes, preview: gif.preview.bytes },
    facts: {
      ...facts,
      ...gif.facts,
      preview: gif.preview.facts,
      ...(sticker ? { sticker } : undefined),
    },
  };
}
