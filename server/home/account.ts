import {
  AccountPreferenceChangeSchema,
  AccountPreferencesSchema,
  applyAccountPreference,
  ChangePasswordInputSchema,
  ProfileInputSchema,
} from "../../core/api/accountRecords";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { directPlace } from "../im/conversations";
import { tellOfContact } from "../im/friends";
import { tellGroupsOfName } from "../im/groupChanges";
import { MAX_ELEMENT_BYTES } from "../im/sending";
import { keepReceipt } from "../receipts";
import { hashPassword } from "../secrets";
import { assertNameFree, changeAccount, takeShare, userRecord } from "./accounts";
import { inTurn, isPasswordOf } from "./passwords";
import { accountRoute, cutPage, type Route, readBody, readLimit } from "./route";
import { revokeSession, sessionsOf } from "./sessions";

export const accountRoutes: Route[] = [
  accountRoute("GET", "/v1/account/profile", ({ account }) => ({ user: userRecord(account) })),
  accountRoute("POST", "/v1/account/profile", async (request) => {
    const { hub, account } = request;
    const { username, displayName } = await readBody(request, ProfileInputSchema);
    if (username !== account.username) throw new HomeError(409, "USERNAME_IMMUTABLE");
    const current = hub.account(account.userID) ?? account;
    // Older servers took names that are too much alike now; their owners keep them.
    if (displayName === current.displayName) return userRecord(current);
    assertNameFree(hub, displayName, account.userID);
    payForTelling(hub, account.userID);
    const changed = changeAccount(hub, account.userID, { displayName });
    tellFriends(hub, account.userID);
    for (const friend of hub.tables.friend.firstsOf(account.userID)) {
      hub.connections.tellRow(friend, directPlace(friend, account.userID).id);
    }
    tellGroupsOfName(hub, account.userID);
    return userRecord(changed);
  }),
  accountRoute("GET", "/v1/account/preferences", ({ account }) => account.preferences),
  accountRoute("POST", "/v1/account/preferences", async (request) => {
    const preferences = await readBody(request, AccountPreferencesSchema);
    return changeAccount(request.hub, request.account.userID, { preferences }).preferences;
  }),
  accountRoute("POST", "/v1/account/preferences/change", async (request) => {
    const { hub, account } = request;
    const change = await readBody(request, AccountPreferenceChangeSchema);
    const current = hub.account(account.userID)?.preferences ?? account.preferences;
    const preferences = applyAccountPreference(current, change);
    return changeAccount(hub, account.userID, { preferences }).preferences;
  }),
  accountRoute("GET", "/v1/account/sessions", ({ hub, account, session, query }) => {
    const limit = readLimit(query, 100);
    // Newest first; a cursor still leads on when its device has been signed out meanwhile.
    const before = Number(query.get("cursor") ?? Number.POSITIVE_INFINITY);
    const left = sessionsOf(hub, account.userID).filter(({ order }) => order < before);
    const page = cutPage(left, limit, ({ order }) => String(order));
    const items = page.items.map((device) => ({
      id: device.id,
      platform: device.isBrowser ? "web" : device.platform,
      createdAtMs: device.createdAt,
      expiresAtMs: device.expiresAt,
      current: device.id === session.id,
    }));
    return { ...page, items };
  }),
  accountRoute("POST", "/v1/account/sessions/:id/revoke", ({ hub, account, session, params }) => {
    const id = params.id?.toLowerCase() ?? "";
    if (id === session.id) throw new HomeError(409, "CURRENT_DEVICE");
    const other = hub.tables.session.get(id);
    if (other?.userID !== account.userID) throw new HomeError(404, "DEVICE_NOT_FOUND");
    revokeSession(hub, other);
    return { revoked: true, imTokenRevoked: false };
  }),
  accountRoute("POST", "/v1/account/password", async (request) => {
    const { hub, account, session, query } = request;
    const { currentPassword, newPassword } = await readBody(request, ChangePasswordInputSchema);
    const answer = { changed: true, revokedOtherSessions: true, imTokenRevoked: false };
    const receipt = `password ${query.get("requestId") ?? ""}`;
    const isRepeated = query.has("requestId") && hub.tables.receipt.get(account.userID, receipt);
    if (isRepeated && (await isPasswordOf(request, account, newPassword))) return answer;
    if (!(await isPasswordOf(request, account, currentPassword))) {
      throw new HomeError(403, "CURRENT_PASSWORD_INVALID");
    }
    const password = await inTurn(request, () => hashPassword(newPassword));
    request.assertSignedIn();
    if (hub.account(account.userID)?.password !== account.password) {
      throw new HomeError(409, "PASSWORD_CHANGED");
    }
    changeAccount(hub, account.userID, { password });
    if (query.has("requestId")) {
      keepReceipt(hub, account.userID, receipt, null);
    }
    for (const other of sessionsOf(hub, account.userID)) {
      if (other.id !== session.id) revokeSession(hub, other);
    }
    return answer;
  }),
];

/** All friends' apps read their contacts anew, and after a new name get the chat's row, with its latest message. */
export function payForTelling(hub: Hub, own: string): void {
  takeShare(hub, own, MAX_ELEMENT_BYTES);
}

/** Friends see the new name or photo at once. */
export function tellFriends(hub: Hub, own: string): void {
  for (const friend of hub.tables.friend.firstsOf(own)) {
    tellOfContact(hub, friend, own, "OnFriendInfoChanged");
  }
}
