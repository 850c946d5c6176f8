import { CoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import type { SessionCore } from "./state/SessionCore";
import {
  MAX_PENDING_TEXT_EDITS,
  PersistedTextEditSchema,
  textEditKey,
} from "./state/textEditJournal";

/** Clears the journals of accounts that signed out; one that cannot be cleared stays queued. */
export async function clearTextEditJournals(
  core: SessionCore,
  lease?: SessionLease,
): Promise<void> {
  const journal = core.options.textEditJournal;
  if (!journal) return;
  const queued = core.textEditCleanupScopes;
  for (const [key, entry] of [...queued]) {
    await journal.clear(entry.scope);
    if (lease) core.scope.assertCurrent(lease);
    if (queued.get(key) === entry) queued.delete(key);
  }
}

/** Finds the edits whose outcome this device never saw; they wait to be checked, not to be sent. */
export async function restoreTextEdits(core: SessionCore, lease: SessionLease): Promise<void> {
  const journal = core.options.textEditJournal;
  if (!journal) return;
  await clearTextEditJournals(core, lease);
  const records = await journal.read(lease.scope);
  core.scope.assertCurrent(lease);
  if (records.length > MAX_PENDING_TEXT_EDITS) throw unconfirmedEdit();
  const { textEdits } = core.connection;
  for (const record of records) {
    const { baseline, request } = PersistedTextEditSchema.parse(record);
    const key = textEditKey(request);
    if (
      request.scopeKey !== lease.scope.scopeKey ||
      baseline.senderId !== core.ownOpenImUserId ||
      textEdits.has(key)
    ) {
      throw unconfirmedEdit();
    }
    const state = { state: "uncertain", running: false, checking: false } as const;
    textEdits.set(key, { lease, baseline, request, ...state });
  }
  core.publish();
}

export function unconfirmedEdit(): CoreError {
  return new CoreError("INVALID_RESPONSE", "尚未确认消息编辑结果，请重新同步。");
}
