import {
  GroupHistorySettingsSchema,
  PublicGroupPageRequestSchema,
  SetGroupVisibilitySchema,
} from "../../core/social/groupHistoryRecords";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { canManage, memberOf } from "../im/groupMembers";
import type { GroupRow, Stored } from "../store/records";
import { groupPage } from "./groupSummary";
import { type AccountRequest, accountRoute, itemsAfter, type Route, readBody } from "./route";

export const groupRoutes: Route[] = [
  accountRoute("POST", "/v1/groups/:id/history-window", ({ hub, account, params }) => {
    const { id = "" } = params;
    const member = hub.tables.member.get(id, account.userID);
    if (!member) throw new HomeError(403, "GROUP_FORBIDDEN");
    const { sinceSeq: minSequence = 0, leftSeq: maxSequence = 0 } = member;
    // Before 1970 it is negative. Apps refuse that, and show no chats at all.
    const sinceMs = Math.max(0, member.sinceMs);
    return { groupId: id, minSequence, maxSequence, sinceMs };
  }),
  accountRoute("POST", "/v1/groups/:id/history", (request) => historyOf(ownGroup(request))),
  accountRoute("POST", "/v1/groups/:id/visibility", (request) => visibilityOf(ownGroup(request))),
  accountRoute("POST", "/v1/groups/history", async (request) => {
    const { policy, ...wanted } = await readBody(request, GroupHistorySettingsSchema);
    const group = managedGroup(request, wanted, "history");
    const history = { policy, revision: group.history.revision + 1 };
    return historyOf(changeGroup(request.hub, group, { history }));
  }),
  accountRoute("POST", "/v1/groups/visibility", async (request) => {
    const { isPublic, ...wanted } = await readBody(request, SetGroupVisibilitySchema);
    const group = managedGroup(request, wanted, "visibility");
    const visibility = { isPublic, revision: group.visibility.revision + 1 };
    return visibilityOf(changeGroup(request.hub, group, { visibility }));
  }),
  accountRoute("POST", "/v1/groups/public", async (request) => {
    const { hub } = request;
    const { limit, cursor } = await readBody(request, PublicGroupPageRequestSchema);
    const left = itemsAfter([...hub.tables.group.firsts()], cursor, (id) => id).filter(
      (id) => hub.tables.group.get(id)?.visibility.isPublic,
    );
    return groupPage(hub, left, limit);
  }),
];

function ownGroup({ hub, account, params }: AccountRequest): Stored<GroupRow> {
  const group = hub.tables.group.get(params.id ?? "");
  if (!group || !memberOf(hub, group.groupID, account.userID)) {
    throw new HomeError(403, "GROUP_FORBIDDEN");
  }
  return group;
}

/** The setting must be changed from what it is now, in the group that it was read from. */
function managedGroup(
  { hub, account }: AccountRequest,
  wanted: { groupId: string; groupCreatedAtMs: number; revision: number },
  setting: "history" | "visibility",
): Stored<GroupRow> {
  const group = hub.tables.group.get(wanted.groupId);
  if (!group || !canManage(hub, wanted.groupId, account.userID)) {
    throw new HomeError(403, "GROUP_FORBIDDEN");
  }
  const isCurrent =
    group.createTime === wanted.groupCreatedAtMs && group[setting].revision === wanted.revision;
  if (!isCurrent) throw new HomeError(409, "SAFETY_CHANGED");
  return group;
}

function changeGroup(hub: Hub, group: GroupRow, change: Partial<GroupRow>): GroupRow {
  const changed = { ...group, ...change };
  hub.store.put("group", group.groupID, "", changed);
  return changed;
}

function historyOf({ groupID, createTime, history }: GroupRow) {
  return { groupId: groupID, groupCreatedAtMs: createTime, ...history };
}

function visibilityOf({ groupID, createTime, visibility }: GroupRow) {
  return { groupId: groupID, groupCreatedAtMs: createTime, ...visibility };
}
