import type { AccountScope } from "../../kernel/accountScope";
import type { GroupJoinJournal, PersistedGroupJoin } from "../state/groupJoinJournal";

/** Holds the journal of one device; it outlives the sessions that use it. */
export class MemoryGroupJoinJournal implements GroupJoinJournal {
  records: PersistedGroupJoin[] = [];

  async read({ scopeKey }: AccountScope): Promise<PersistedGroupJoin[]> {
    return this.records.filter((record) => record.scopeKey === scopeKey);
  }

  async save(_scope: AccountScope, record: PersistedGroupJoin): Promise<void> {
    this.records.push(record);
  }

  async remove(_scope: AccountScope, clientOperationId: string): Promise<void> {
    this.records = this.records.filter(
      ({ request }) => request.clientOperationId !== clientOperationId,
    );
  }

  async clear({ scopeKey }: AccountScope): Promise<void> {
    this.records = this.records.filter((record) => record.scopeKey !== scopeKey);
  }
}
