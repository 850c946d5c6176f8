import { CoreError } from "../kernel/CoreError";

/** Stands where the group operations go until the records of groups are there: every one is refused. */
const refused = () =>
  Promise.reject(new CoreError("IM_NOT_READY", "连接和同步完成后才能执行此操作。"));
const answers: Record<string, () => unknown> = {
  getGroupExitState: () => ({ state: "idle" }),
  getGroupMutationState: () => ({ state: "idle" }),
  listGroupExitStates: () => [],
  getPendingGroupJoins: () => [],
  clearGroupJoinIntents: async () => {},
  restoreGroupJoins: async () => {},
};
const operations = new Proxy({}, { get: (_, name) => answers[String(name)] ?? refused });

export const exits = operations as typeof import("./groupExits");
export const groups = operations as typeof import("./groupReads");
export const management = operations as typeof import("./groupManagement");
export const { clearGroupJoinIntents, restoreGroupJoins } =
  operations as typeof import("./groupJoins");
export const { getGroupDetails, lookupGroupMembers } = groups;
export const canSendGroupText = (..._: unknown[]) => false;
export const { listConversationAssets } = operations as typeof import("./assetPages");
