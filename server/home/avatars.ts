import { AvatarInputSchema } from "../../core/index";
import { HomeError } from "../failures";
import { sha256 } from "../secrets";
import { changeAccount, userRecord } from "./accounts";
import { squareJpeg, UnreadableMedia } from "./renditions";
import { accountRoute, type HomeRequest, type Route, readBody } from "./route";

const AVATAR_SIDE = 512;
const MAX_AVATAR_JPEG_BYTES = 393_216;
const ICON_SIDE = 160;
const MAX_ICON_BYTES = 65_536;
const PICTURE_BODY_LIMIT = 8 * 1024 * 1024;

export const avatarRoutes: Route[] = [
  accountRoute("POST", "/v1/account/avatar", async (request) => {
    const { hub, account } = request;
    const jpeg = await readPicture(request, AVATAR_SIDE, MAX_AVATAR_JPEG_BYTES);
    const avatarVersion = sha256(jpeg);
    await hub.blobs.write(`${avatarVersion}.avatar`, jpeg);
    return userRecord(changeAccount(hub, account.userID, { avatarVersion }));
  }),
  accountRoute("POST", "/v1/account/avatar/remove", ({ hub, account }) =>
    userRecord(changeAccount(hub, account.userID, { avatarVersion: undefined })),
  ),
  accountRoute("GET", "/v1/account/avatars/:userId", async ({ hub, params }) => {
    const version = hub.account(params.userId ?? "")?.avatarVersion;
    const jpeg = version && (await hub.blobs.read(`${version}.avatar`));
    if (!jpeg) throw new HomeError(404, "AVATAR_NOT_FOUND");
    const contentBase64 = Buffer.from(jpeg).toString("base64");
    return { version, mimeType: "image/jpeg", contentBase64 };
  }),
  accountRoute("POST", "/v1/chat-organization/icon", async (request) => ({
    icon: (await readPicture(request, ICON_SIDE, MAX_ICON_BYTES)).toString("base64"),
  })),
];

async function readPicture(request: HomeRequest, side: number, maxBytes: number): Promise<Buffer> {
  const { contentBase64 } = await readBody(request, AvatarInputSchema, PICTURE_BODY_LIMIT);
  try {
    return await squareJpeg(Buffer.from(contentBase64, "base64"), side, maxBytes);
  } catch (error) {
    if (error instanceof UnreadableMedia) throw new HomeError(422, "MEDIA_INVALID_IMAGE");
    throw error;
  }
}
