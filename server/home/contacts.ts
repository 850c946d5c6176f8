import { UsernameSchema } from "../../core/kernel/signInRecords";
import type { Contact } from "../../core/social/contacts/contacts";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { areFriends } from "../im/friends";
import { memberOf } from "../im/groupMembers";
import { userRecord } from "./accounts";
import { groupPage } from "./groupSummary";
import { accountRoute, cutPage, itemsAfter, type Route, readLimit } from "./route";

export const contactRoutes: Route[] = [
  accountRoute("GET", "/v1/users/by-username/:name", ({ hub, account, params }) => {
    const name = UsernameSchema.safeParse(params.name).data;
    const found = hub.tables.account.marked(`username ${name}`)[0];
    const isShown = found?.userID === account.userID || found?.preferences.privacy.discoverable;
    if (!found || !isShown) throw new HomeError(404, "USER_NOT_FOUND");
    return userRecord(found);
  }),
  accountRoute("GET", "/v1/contacts/blocked", ({ hub, account, query }) => {
    const limit = readLimit(query, 100);
    // A cursor still leads on when its person has been let out meanwhile.
    const after = Number(query.get("cursor") ?? 0);
    const left = [...hub.tables.block.of(account.userID)].filter(([, { order }]) => order > after);
    const { items, ...rest } = cutPage(left, limit, ([, { order }]) => String(order));
    return { items: items.map(([id]) => contact(hub, id)), ...rest };
  }),
  accountRoute("GET", "/v1/contacts/relationship/:userId", ({ hub, account, params }) => {
    const { userId = "" } = params;
    return {
      isFriend: areFriends(hub, account.userID, userId),
      isBlocked: hub.tables.block.get(account.userID, userId) !== undefined,
    };
  }),
  accountRoute("GET", "/v1/contacts/:userId/mutual-groups", ({ hub, account, params, query }) => {
    const { userId = "" } = params;
    const limit = readLimit(query, 20);
    const own = [...hub.tables.member.firstsOf(account.userID)];
    const left = itemsAfter(own, query.get("cursor"), (id) => id).filter(
      (id) => memberOf(hub, id, account.userID) && memberOf(hub, id, userId),
    );
    return groupPage(hub, left, limit);
  }),
];

function contact(hub: Hub, userId: string): Contact {
  return { userId, displayName: hub.account(userId)?.displayName ?? userId };
}
