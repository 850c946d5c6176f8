import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { AvatarInputSchema } from "../../core/api/accountRecords";
import type { User } from "../../core/kernel/signInRecords";
import { SerialQueue } from "../../lib/serialQueue";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { sha256 } from "../secrets";
import { payForTelling, tellFriends } from "./account";
import { changeAccount, userRecord } from "./accounts";
import { mediaReader, UnreadableMedia } from "./MediaReader";
import { type AccountRequest, accountRoute, type Route, readBody } from "./route";

const PICTURE_BODY_LIMIT = 8 * 1024 * 1024;
const BLOB_ENDING = ".avatar";

/** One after another, so that no photo is removed that somebody is about to take. */
const changes = new SerialQueue();

export const avatarRoutes: Route[] = [
  accountRoute("POST", "/v1/account/avatar", (request) => {
    payForTelling(request.hub, request.account.userID);
    return withPicture(request, "profilePhoto", async (path) => {
      const avatarVersion = sha256(await readFile(path));
      return changes.run(async () => {
        await request.hub.blobs.keep(path, avatarVersion + BLOB_ENDING);
        return changeAvatar(request, avatarVersion);
      });
    });
  }),
  accountRoute("POST", "/v1/account/avatar/remove", (request) =>
    changes.run(() => changeAvatar(request, undefined)),
  ),
  accountRoute("GET", "/v1/account/avatars/:userId", async ({ hub, params }) => {
    const { version, jpeg } = await readAvatar(hub, params.userId ?? "");
    const contentBase64 = Buffer.from(jpeg).toString("base64");
    return { version, mimeType: "image/jpeg", contentBase64 };
  }),
  accountRoute("POST", "/v1/chat-organization/icon", (request) =>
    withPicture(request, "folderIcon", async (path) => ({ icon: await readFile(path, "base64") })),
  ),
];

/** Hands over the path of the picture that was made of the one in the request. */
function withPicture<Result>(
  request: AccountRequest,
  task: "profilePhoto" | "folderIcon",
  use: (path: string) => Promise<Result>,
): Promise<Result> {
  return request.hub.blobs.work(async (folder) => {
    const { contentBase64 } = await readBody(request, AvatarInputSchema, PICTURE_BODY_LIMIT);
    await writeFile(join(folder, "original"), contentBase64, "base64");
    await mediaReader.open(task, { folder }, request.account.userID).catch((error) => {
      throw error instanceof UnreadableMedia ? new HomeError(422, "MEDIA_INVALID_IMAGE") : error;
    });
    return use(join(folder, "square"));
  });
}

async function changeAvatar(
  request: AccountRequest,
  avatarVersion: string | undefined,
): Promise<User> {
  const { hub, account } = request;
  request.assertSignedIn();
  const current = hub.account(account.userID) ?? account;
  const earlier = current.avatarVersion;
  if (avatarVersion === earlier) return userRecord(current);
  const changed = changeAccount(hub, account.userID, { avatarVersion });
  tellFriends(hub, account.userID);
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
  // One that stays behind only takes up room.
  await hub.blobs.remove(version + BLOB_ENDING).catch(console.error);
}
