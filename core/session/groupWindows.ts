import { CoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import { findSnapshotConversation } from "../messages/chats/snapshotConversations";
import { clearWindowError, prepareGroupHistory, reportUnreadWindow } from "./incoming";
import { mapRows } from "./state/removals";
import type { SessionCore } from "./state/SessionCore";
import { projectStoredMessages, redactConversation } from "./state/visibility";

const RETRY_MS = 30_000;

/**
 * After a lost connection: reads the history window of each group again, one after another, the open chat's first.
 * What is shown moves only where a window grants something else than before.
 */
export async function renewGroupWindows(core: SessionCore, lease: SessionLease): Promise<void> {
  const { connection, groupHistory } = core;
  const renewal = Symbol("renewal");
  connection.windowRenewal = renewal;
  clearTimeout(connection.windowTimer);
  const isCurrent = () =>
    core.connection === connection &&
    connection.windowRenewal === renewal &&
    core.current.phase === "ready";

  const failed = new Set<string>();
  const next = () => {
    const groups = groupHistory.oldGroups.filter((id) => !failed.has(id));
    const viewed = viewedGroup(core);
    return groups.find((id) => id === viewed) ?? groups[0];
  };
  for (let groupId = next(); groupId !== undefined; groupId = next()) {
    try {
      const isChanged = await groupHistory.renew(groupId, lease.signal);
      if (isChanged && isCurrent()) await showGranted(core, lease);
    } catch (failure) {
      if (!isCurrent()) return;
      // One that was joined again meanwhile is read anew by others.
      if (!(failure instanceof CoreError && failure.code === "STALE_SESSION")) failed.add(groupId);
      reportUnreadWindow(core, lease, failure);
    }
    if (!isCurrent()) return;
  }
  if (failed.size === 0) clearWindowError(core);
  else connection.windowTimer = setTimeout(() => void renewGroupWindows(core, lease), RETRY_MS);
}

function viewedGroup({ connection, current }: SessionCore): string | undefined {
  const row = findSnapshotConversation(current.conversations, connection.viewedConversationId);
  return row?.recipient.kind === "group" ? row.recipient.id : undefined;
}

/** Filters what is loaded anew. */
async function showGranted(core: SessionCore, lease: SessionLease): Promise<void> {
  // A server that has begun to keep windows has one for every group.
  await prepareGroupHistory(core, lease, core.current.conversations);
  core.scope.assertCurrent(lease);
  core.historyBatches.flush();
  const { messages, conversations, messageDeletionRevision = 0 } = core.current;
  core.publish({
    messages: projectStoredMessages(core, messages),
    conversations: mapRows(conversations, (row) => redactConversation(core, row)),
    messageDeletionRevision: messageDeletionRevision + 1,
  });
}
