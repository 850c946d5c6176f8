import type { AccountScope } from "../../kernel/accountScope";
import type { PersistedTextEdit, TextEditJournal } from "../state/textEditJournal";
import { operationId } from "./account";

/** Holds the journal of one device; it outlives the sessions that use it. */
export class MemoryTextEditJournal implements TextEditJournal {
  records: PersistedTextEdit[] = [];
  #created = 0;

  async read({ scopeKey }: AccountScope): Promise<PersistedTextEdit[]> {
    return this.records.filter(({ request }) => request.scopeKey === scopeKey);
  }

  async save(_scope: AccountScope, record: PersistedTextEdit): Promise<void> {
    this.records.push(record);
  }

  async remove(_scope: AccountScope, clientOperationId: string): Promise<void> {
    this.records = this.records.filter(
      ({ request }) => request.clientOperationId !== clientOperationId,
    );
  }

  async clear({ scopeKey }: AccountScope): Promise<void> {
    this.records = this.records.filter(({ request }) => request.scopeKey !== scopeKey);
  }

  createOperationId(): string {
    this.#created += 1;
    return operationId(this.#created);
  }
}
