import type { SessionLease } from "../../kernel/SessionScope";
import { projectHistoryRows } from "../../messages/history/sessionHistory";
import type { ImRecipient } from "../../messages/recipient";
import { mapRows } from "../state/removals";
import type { SessionCore } from "../state/SessionCore";

/** Group reads that began before this are refused, and screens read again. */
export function invalidateGroups(core: SessionCore, lease: SessionLease): void {
  core.scope.assertCurrent(lease);
  core.publish({ groupsRevision: core.current.groupsRevision + 1 });
}

/** Takes a group that the account left out of the list of chats. */
export function removeLeftGroup(core: SessionCore, groupId: string): void {
  const { leftGroupIds, conversations } = core.current;
  if (leftGroupIds?.has(groupId)) return;
  core.publish({
    leftGroupIds: new Set([...(leftGroupIds ?? []), groupId]),
    conversations: conversations.filter(({ recipient }) => !isGroup(recipient, groupId)),
  });
}

/** The chat comes back with the next read of its conversation. */
export function restoreJoinedGroup(core: SessionCore, groupId: string): void {
  const { leftGroupIds } = core.current;
  if (!leftGroupIds?.has(groupId)) return;
  core.publish({ leftGroupIds: new Set([...leftGroupIds].filter((id) => id !== groupId)) });
}

/** The account has joined again: drops what has come of the group's history, until its window is read. */
export function invalidateGroupHistory(core: SessionCore, groupId: string): void {
  if (!core.groupHistory.isLimited) return;
  // A page that was asked for before would stand alone, without what was written meanwhile.
  if (core.groupHistory.isKnown({ kind: "group", id: groupId })) core.readEpoch += 1;
  core.historyBatches.flush();
  core.groupHistory.reset(groupId);
  core.im.forgetGroupHistory?.(groupId);
  const { groupHistoryStarts, heldMessages, locatedMessages, membershipTimes } = core.connection;
  heldMessages.delete(groupId);
  groupHistoryStarts.set(groupId, (groupHistoryStarts.get(groupId) ?? 0) + 1);
  // The next reading of the group tells of this membership, not of one more.
  membershipTimes.delete(groupId);
  for (const [key, message] of locatedMessages) {
    if (isGroup(message.recipient, groupId)) locatedMessages.delete(key);
  }
  const { messages, conversations, messageDeletionRevision = 0 } = core.current;
  core.publish({
    messages: projectHistoryRows(messages, (message) =>
      isGroup(message.recipient, groupId) ? undefined : message,
    ),
    conversations: mapRows(conversations, (row) => {
      if (!isGroup(row.recipient, groupId) || !row.latestMessage) return row;
      const { latestMessage: _hidden, ...rest } = row;
      return rest;
    }),
    messageDeletionRevision: messageDeletionRevision + 1,
  });
}

function isGroup(recipient: ImRecipient, groupId: string): boolean {
  return recipient.kind === "group" && recipient.id === groupId;
}
