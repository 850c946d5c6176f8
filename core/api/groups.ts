import type { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { areDistinct } from "../kernel/fields";
import {
  type GroupHistorySettings,
  GroupHistorySettingsSchema,
  type GroupHistoryWindow,
  GroupHistoryWindowSchema,
  GroupVisibilitySchema,
  PublicGroupPageRequestSchema,
  PublicGroupPageSchema,
  SetGroupVisibilitySchema,
} from "../social/groupHistoryRecords";
import { GroupIdSchema } from "../social/groupMembers";
import type { GroupSummary } from "../social/groupRecords";
import type { ApiCore } from "./ApiCore";
import type { SocialOperations } from "./contract";
import { isMissingRoute } from "./serverFailures";
import { type SessionCall, sessionRequest } from "./transport";

const STALE = "会话已切换。";

type GroupOperations = Pick<
  SocialOperations,
  | "getGroupHistoryWindow"
  | "getGroupHistoryPolicy"
  | "setGroupHistoryPolicy"
  | "getGroupVisibility"
  | "setGroupVisibility"
  | "listPublicGroups"
>;

export function groupOperations(core: ApiCore): GroupOperations {
  const ask = <Schema extends z.ZodTypeAny>(
    build: () => Omit<SessionCall<Schema>, "method"> & { schema: Schema },
    check: (result: z.infer<Schema>) => void,
  ) => sessionRequest(core, STALE, () => ({ ...build(), method: "POST" }), check);

  return {
    getGroupHistoryWindow: (groupId, signal) => readHistoryWindow(core, groupId, signal),
    getGroupHistoryPolicy: (groupId, signal) =>
      ask(
        () => ({
          path: groupPath(groupId, "history"),
          body: {},
          schema: GroupHistorySettingsSchema,
          signal,
        }),
        (settings) => requireMatch(settings.groupId === groupId, "群设置不匹配。"),
      ),
    setGroupHistoryPolicy: (settings) =>
      ask(
        () => ({
          path: "/v1/groups/history",
          body: GroupHistorySettingsSchema.parse(settings),
          schema: GroupHistorySettingsSchema,
        }),
        (saved) => requireMatch(isSavedPolicy(saved, settings), "群历史设置不匹配。"),
      ),
    getGroupVisibility: (groupId, signal) =>
      ask(
        () => ({
          path: groupPath(groupId, "visibility"),
          body: {},
          schema: GroupVisibilitySchema,
          signal,
        }),
        (visibility) => requireMatch(visibility.groupId === groupId, "群设置不匹配。"),
      ),
    setGroupVisibility: (input) =>
      ask(
        () => ({
          path: "/v1/groups/visibility",
          body: SetGroupVisibilitySchema.parse(input),
          schema: GroupVisibilitySchema,
        }),
        (saved) =>
          requireMatch(
            saved.groupId === input.groupId &&
              saved.groupCreatedAtMs === input.groupCreatedAtMs &&
              saved.isPublic === input.isPublic,
            "群设置不匹配。",
          ),
      ),
    listPublicGroups: (input, signal) =>
      ask(
        () => ({
          path: "/v1/groups/public",
          body: PublicGroupPageRequestSchema.parse(input),
          schema: PublicGroupPageSchema,
          signal,
        }),
        ({ items }) => requireMatch(isPageOfLiveGroups(items, input.limit), "公开群分页不匹配。"),
      ),
  };
}

async function readHistoryWindow(
  core: ApiCore,
  groupId: string,
  signal: AbortSignal | undefined,
): Promise<GroupHistoryWindow | undefined> {
  const { generation } = core;
  try {
    return await sessionRequest(
      core,
      STALE,
      () => ({
        method: "POST",
        path: groupPath(groupId, "history-window"),
        body: {},
        schema: GroupHistoryWindowSchema,
        signal,
      }),
      (window) => requireMatch(window.groupId === groupId, "群历史范围不匹配。"),
    );
  } catch (failure) {
    if (core.generation !== generation || !(failure instanceof CoreError)) throw failure;
    // A server that keeps no windows shows its members everything.
    if (isMissingRoute(failure) || failure.serverCode === "GROUP_HISTORY_UNSUPPORTED") {
      return undefined;
    }
    if (failure.serverCode !== "GROUP_FORBIDDEN") throw failure;
    // Its lower bound lies above its upper bound: nothing is visible.
    return { groupId, minSequence: 2, maxSequence: 1, sinceMs: 0 };
  }
}

function groupPath(groupId: string, suffix: string): string {
  return `/v1/groups/${encodeURIComponent(GroupIdSchema.parse(groupId))}/${suffix}`;
}

function isSavedPolicy(saved: GroupHistorySettings, sent: GroupHistorySettings): boolean {
  return (
    saved.groupId === sent.groupId &&
    saved.groupCreatedAtMs === sent.groupCreatedAtMs &&
    saved.revision === sent.revision + 1 &&
    saved.policy.mode === sent.policy.mode &&
    (saved.policy.mode !== "since" ||
      sent.policy.mode !== "since" ||
      saved.policy.date === sent.policy.date)
  );
}

/** A page of at most `limit` different groups, none of them dismissed or banned. */
export function isPageOfLiveGroups(
  items: readonly Pick<GroupSummary, "id" | "status">[],
  limit: number,
): boolean {
  return (
    items.length <= limit &&
    areDistinct(items, (group) => group.id) &&
    items.every((group) => group.status === "active" || group.status === "muted")
  );
}

function requireMatch(matches: boolean, text: string): void {
  if (!matches) throw new CoreError("INVALID_RESPONSE", text);
}
