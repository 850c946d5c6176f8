import type { ChatMessage } from "../messages/chatMessage";

export interface IncomingMessage {
  message: ChatMessage;
  /** Called after the event that carried the message. */
  published: () => void;
}

const MAX_PENDING = 64;

/** Decoded messages that wait to be published together. */
export class IncomingMessageBatch {
  readonly #publish: (entries: IncomingMessage[]) => void;
  #pending: IncomingMessage[] = [];

  constructor(publish: (entries: IncomingMessage[]) => void) {
    this.#publish = publish;
  }

  add(entry: IncomingMessage): void {
    this.#pending.push(entry);
    if (this.#pending.length >= MAX_PENDING) this.flush();
  }

  flush(): void {
    if (this.#pending.length === 0) return;
    const entries = this.#pending;
    this.#pending = [];
    this.#publish(entries);
  }

  clear(): void {
    this.#pending = [];
  }
}
