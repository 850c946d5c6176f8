import { AvatarInputSchema } from "../../core/api/accountRecords";
import type { User } from "../../core/kernel/signInRecords";
import { SerialQueue } from "../../lib/serialQueue";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { sha256 } from "../secrets";
import { changeAccount, userRecord } from "./accounts";
import { squareJpeg, UnreadableMedia } from "./renditions";
import { type AccountRequest, accountRoute, type HomeRequest, type Route, readBody } from "./route";

const AVATAR_SIDE = 512;
const MAX_AVATAR_JPEG_BYTES = 393_216;
const ICON_SIDE = 160;
const MAX_ICON_BYTES = 65_536;
const PICTURE_BODY_LIMIT = 8 * 1024 * 1024;
const MAX_WAITING_PICTURES = 16;
const BLOB_ENDING = ".avatar";

/** One at a time: a large picture takes hundreds of megabytes while it is read. */
const pictures = new SerialQueue();

export const avatarRoutes: Route[] = [
  accountRoute("POST", "/v1/account/avatar", (request) =>
    withPicture(request, AVATAR_SIDE, MAX_AVATAR_JPEG_BYTES, async (jpeg) => {
      const avatarVersion = sha256(jpeg);
      await request.hub.blobs.write(avatarVersion + BLOB_ENDING, jpeg);
      return changeAvatar(request, avatarVersion);
    }),
  ),
  accountRoute("POST", "/v1/account/avatar/remove", (request) =>
    pictures.run(() => changeAvatar(request, undefined)),
  ),
  accountRoute("GET", "/v1/account/avatars/:userId", async ({ hub, params }) => {
    const { version, jpeg } = await readAvatar(hub, params.userId ?? "");
    const contentBase64 = Buffer.from(jpeg).toString("base64");
    return { version, mimeType: "image/jpeg", contentBase64 };
  }),
  accountRoute("POST", "/v1/chat-organization/icon", (request) =>
    withPicture(request, ICON_SIDE, MAX_ICON_BYTES, async (jpeg) => ({
      icon: jpeg.toString("base64"),
    })),
  ),
];

async function withPicture<Result>(
  request: HomeRequest,
  side: number,
  maxBytes: number,
  use: (jpeg: Buffer) => Promise<Result>,
): Promise<Result> {
  const { contentBase64 } = await readBody(request, AvatarInputSchema, PICTURE_BODY_LIMIT);
  if (pictures.pending >= MAX_WAITING_PICTURES) throw new HomeError(503, "MEDIA_BUSY");
  return pictures.run(async () => {
    try {
      return await use(await squareJpeg(Buffer.from(contentBase64, "base64"), side, maxBytes));
    } catch (error) {
      if (error instanceof UnreadableMedia) throw new HomeError(422, "MEDIA_INVALID_IMAGE");
      throw error;
    }
  });
}

/** Runs among the pictures, so that none is removed that somebody is about to take. */
async function changeAvatar(
  request: AccountRequest,
  avatarVersion: string | undefined,
): Promise<User> {
  const { hub, account } = request;
  request.assertSignedIn();
  const earlier = hub.account(account.userID)?.avatarVersion;
  const changed = changeAccount(hub, account.userID, { avatarVersion });
  hub.save();
  if (earlier) await removeIfUnused(hub, earlier);
  return userRecord(changed);
}

async function readAvatar(
  hub: Hub,
  userID: string,
): Promise<{ version: string; jpeg: Uint8Array }> {
  const version = hub.account(userID)?.avatarVersion;
  if (!version) throw new HomeError(404, "AVATAR_NOT_FOUND");
  const jpeg = await hub.blobs.read(version + BLOB_ENDING);
  if (jpeg) return { version, jpeg };
  // Exchanged meanwhile, or lost.
  if (hub.account(userID)?.avatarVersion !== version) return readAvatar(hub, userID);
  throw new HomeError(404, "AVATAR_NOT_FOUND");
}

/** Two people may have the same picture. */
async function removeIfUnused(hub: Hub, version: string): Promise<void> {
  if (hub.tables.account.marked(`avatar ${version}`).length > 0) return;
  // One that stays behind goes at the next start.
  await hub.blobs.remove(version + BLOB_ENDING).catch(console.error);
}

/** What a sudden stop has left behind. */
export function removeUnusedAvatars(hub: Hub): Promise<void> {
  return pictures.run(async () => {
    for (const name of await hub.blobs.names()) {
      if (name.endsWith(".part")) await hub.blobs.remove(name);
      else if (name.endsWith(BLOB_ENDING)) {
        await removeIfUnused(hub, name.slice(0, -BLOB_ENDING.length));
      }
    }
  });
}
