import {
  type GroupJoinJournal,
  MAX_PENDING_GROUP_JOINS,
  PersistedGroupJoinSchema,
} from "../../../core/session/state/groupJoinJournal";
import { createNativeJournal, type JournalDevice } from "./nativeJournal";
import type { JournalStorage } from "./nativeJournalIndex";

/** Requests to join a group whose outcome is unknown. */
export function createNativeGroupJoinJournal(device: JournalDevice): GroupJoinJournal {
  return createNativeJournal(
    {
      prefix: "velmar.group-joins.v1.",
      limit: MAX_PENDING_GROUP_JOINS,
      maxChunks: 32,
      failure: "尚未确认入群申请结果，请先检查原申请。",
      parse: (value) => PersistedGroupJoinSchema.parse(value),
      accountOf: ({ scopeKey }) => scopeKey,
      targetOf: ({ request }) => request.groupId,
      operationOf: ({ request }) => request.clientOperationId,
    },
    { ...device, storage: sureOfRemovals(device.storage) },
  );
}

/** A join that was cleared leaves nothing on the device, not even the record of its last write. */
function sureOfRemovals({ get, set, remove }: JournalStorage): JournalStorage {
  return {
    get,
    set,
    async remove(key) {
      await remove(key);
      if ((await get(key)) !== null) throw new Error("Not removed");
    },
  };
}
