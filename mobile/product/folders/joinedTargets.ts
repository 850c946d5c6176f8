import type { ChatOrganizationTarget } from "../../../core/messages/organizationRecords";

type Targets = readonly ChatOrganizationTarget[];

/** The chats that a folder shows. Its record keeps the groups that the account has left, which may take it back. */
export function joinedTargets(targets: Targets, left: ReadonlySet<string> | undefined): Targets {
  const joined = targets.filter(({ kind, id }) => kind !== "group" || !left?.has(id));
  return joined.length === targets.length ? targets : joined;
}
