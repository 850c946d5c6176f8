import { CoreError } from "../../kernel/CoreError";

/**
 * Tells which of two readings of a conversation is the newer one. Whoever publishes a row claims the
 * conversation first and publishes only while no later claim was made.
 */
export class ConversationRevisions {
  #revision = 0;
  readonly #rows = new Map<string, number>();

  get current(): number {
    return this.#revision;
  }

  get(conversationId: string): number {
    return this.#rows.get(conversationId) ?? 0;
  }

  advance(conversationId: string): number {
    this.#revision += 1;
    this.#rows.set(conversationId, this.#revision);
    return this.#revision;
  }

  /** Reads once more when the reading lost against a newer one. */
  async readOne<Result>(read: (startedAt: number) => Promise<Result | undefined>): Promise<Result> {
    for (let attempt = 0; attempt < 2; attempt += 1) {
      const result = await read(this.#revision);
      if (result !== undefined) return result;
    }
    throw new CoreError("IM_NOT_READY", "会话状态已变化，请重新同步后检查。");
  }
}

export function assertConversationReadCurrent(isCurrent?: () => boolean): void {
  if (isCurrent && !isCurrent()) throw new CoreError("REQUEST_CANCELLED", "操作已取消。");
}
