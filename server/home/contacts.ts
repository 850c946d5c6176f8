import { type Contact, type GroupSummary, UsernameSchema } from "../../core/index";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { memberOf } from "../im/groupMembers";
import { joinedGroups } from "../im/groups";
import { findAccount, userRecord } from "./accounts";
import { groupSummary, isListed } from "./groupSummary";
import { accountRoute, cutPage, type Route, readLimit } from "./route";

export const contactRoutes: Route[] = [
  accountRoute("GET", "/v1/users/by-username/:name", ({ hub, account, params }) => {
    const name = UsernameSchema.safeParse(params.name).data;
    const found = findAccount(hub, ({ username }) => username === name);
    const isShown = found?.userID === account.userID || found?.preferences.privacy.discoverable;
    if (!found || !isShown) throw new HomeError(404, "USER_NOT_FOUND");
    return userRecord(found);
  }),
  accountRoute("GET", "/v1/contacts/blocked", ({ hub, account, query }) => {
    const ids = [...hub.tables.block.of(account.userID).keys()];
    const page = { limit: readLimit(query, 100), cursor: query.get("cursor") };
    const { items, ...rest } = cutPage(ids, page, (id) => id);
    return { items: items.map((id) => contact(hub, id)), ...rest };
  }),
  accountRoute("GET", "/v1/contacts/relationship/:userId", ({ hub, account, params }) => {
    const { userId = "" } = params;
    return {
      isFriend: hub.tables.friend.get(account.userID, userId) !== undefined,
      isBlocked: hub.tables.block.get(account.userID, userId) !== undefined,
    };
  }),
  accountRoute("GET", "/v1/contacts/:userId/mutual-groups", ({ hub, account, params, query }) => {
    const { userId = "" } = params;
    const groups: GroupSummary[] = joinedGroups(hub, account.userID)
      .filter((id) => memberOf(hub, id, userId))
      .map((id) => groupSummary(hub, id))
      .filter(isListed);
    const page = { limit: readLimit(query, 20), cursor: query.get("cursor") };
    return cutPage(groups, page, ({ id }) => id);
  }),
];

function contact(hub: Hub, userId: string): Contact {
  return { userId, displayName: hub.account(userId)?.displayName ?? userId };
}
