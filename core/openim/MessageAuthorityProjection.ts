import type { ChatMessage, TextMessage } from "../messages/chatMessage";
import { mergeMessages } from "../messages/history/historyOrder";

const MAX_HELD = 512;
/** As many as one poll asks for. */
export const MAX_TARGETS = 100;

/**
 * The messages that the authority keeps up to date, and the rotation by which it asks for them: the chat on
 * screen every other time, the others in turn.
 */
export class MessageAuthorityProjection {
  /** Oldest remembering first. */
  readonly #known = new Map<string, ChatMessage>();
  /** Keys outside the active conversation, oldest remembering first. */
  readonly #inactiveKeys = new Set<string>();
  #activeConversation = "";
  #pollActiveNext = true;
  #pollConversationOffset = 0;
  readonly #pollOffsets = new Map<string, number>();
  #forgetRevision = 0;

  /** Rises whenever messages are gone for good, which making room for others does not mean. */
  get forgetRevision(): number {
    return this.#forgetRevision;
  }

  /** `base`: the record that the new one was made from; when it is still held, the new one replaces it. */
  remember(message: ChatMessage, base?: ChatMessage): ChatMessage {
    const key = authorityKey(message);
    const held = this.#known.get(key);
    const record =
      held && held !== base ? (mergeMessages([held], [message])[0] ?? message) : message;
    this.#known.delete(key);
    this.#known.set(key, record);
    this.#inactiveKeys.delete(key);
    if (record.conversationId !== this.#activeConversation) this.#inactiveKeys.add(key);
    if (this.#known.size > MAX_HELD) this.#makeRoom(key);
    return record;
  }

  /** Messages of other chats go first; of the chat on screen the oldest, which people rarely edit or read now. */
  #makeRoom(newest: string): void {
    let [least] = this.#inactiveKeys;
    if (least === undefined) {
      let lowest = Number.POSITIVE_INFINITY;
      for (const [key, { sequence }] of this.#known) {
        if (key === newest || !sequence || sequence >= lowest) continue;
        [least, lowest] = [key, sequence];
      }
    }
    if (least !== undefined) this.#drop(least);
  }

  /** Returns whether another conversation was the active one. */
  activate(conversationId: string): boolean {
    if (conversationId === this.#activeConversation) return false;
    this.#pollConversationOffset = 0;
    this.#pollActiveNext = true;
    this.#activeConversation = conversationId;
    this.#inactiveKeys.clear();
    for (const [key, message] of this.#known) {
      if (message.conversationId !== conversationId) this.#inactiveKeys.add(key);
    }
    return true;
  }

  messages(): ChatMessage[] {
    return [...this.#known.values()];
  }

  /** The texts that are held of the chat on screen. */
  activeTexts(): TextMessage[] {
    return this.messages().flatMap((message) => {
      const isActive = message.conversationId === this.#activeConversation;
      return isActive && message.kind === "text" ? message : [];
    });
  }

  get(conversationId: string, clientMsgId: string): ChatMessage | undefined {
    return this.#known.get(authorityKey({ conversationId, clientMsgId }));
  }

  /** What the next poll asks for: at most 100 messages of one conversation. */
  targets(): ChatMessage[] {
    const candidates = this.#candidates();
    for (const id of this.#pollOffsets.keys()) {
      if (!candidates.has(id)) this.#pollOffsets.delete(id);
    }
    const conversationId = this.#nextConversation([...candidates.keys()]);
    if (conversationId === undefined) return [];

    const messages = (candidates.get(conversationId) ?? []).sort(bySequence);
    const start = (this.#pollOffsets.get(conversationId) ?? 0) % messages.length;
    const count = Math.min(MAX_TARGETS, messages.length);
    this.#pollOffsets.set(conversationId, (start + count) % messages.length);
    return [...messages.slice(start), ...messages.slice(0, start)].slice(0, count);
  }

  /** All that is held of the chat on screen, in polls of their own, the newest messages first. */
  activeTargets(): ChatMessage[][] {
    const messages = (this.#candidates().get(this.#activeConversation) ?? []).sort(newestFirst);
    const polls: ChatMessage[][] = [];
    for (let start = 0; start < messages.length; start += MAX_TARGETS) {
      polls.push(messages.slice(start, start + MAX_TARGETS));
    }
    return polls;
  }

  forget(conversationId: string, clientMsgId?: string): void {
    this.#forgetRevision += 1;
    if (clientMsgId !== undefined) {
      this.#drop(authorityKey({ conversationId, clientMsgId }));
      return;
    }
    this.#dropWhere((message) => message.conversationId === conversationId);
  }

  forgetThrough(conversationId: string, throughSequence: number): void {
    this.#forgetRevision += 1;
    this.#dropWhere(
      (message) =>
        message.conversationId === conversationId &&
        !!message.sequence &&
        message.sequence <= throughSequence,
    );
  }

  clear(): void {
    this.#known.clear();
    this.#inactiveKeys.clear();
    this.#activeConversation = "";
    this.#pollActiveNext = true;
    this.#pollConversationOffset = 0;
    this.#pollOffsets.clear();
  }

  #candidates(): Map<string, ChatMessage[]> {
    const candidates = new Map<string, ChatMessage[]>();
    for (const message of this.#known.values()) {
      if (!message.serverMsgId || message.status !== "server-confirmed") continue;
      if (!message.sequence && message.conversationId !== this.#activeConversation) continue;
      const same = candidates.get(message.conversationId);
      if (same) same.push(message);
      else candidates.set(message.conversationId, [message]);
    }
    return candidates;
  }

  #nextConversation(conversationIds: string[]): string | undefined {
    const active = this.#activeConversation;
    const others = conversationIds.filter((id) => id !== active).sort(byText);
    if (conversationIds.includes(active) && (this.#pollActiveNext || others.length === 0)) {
      this.#pollActiveNext = false;
      return active;
    }
    if (others.length === 0) return undefined;
    const position = this.#pollConversationOffset % others.length;
    this.#pollConversationOffset = (position + 1) % others.length;
    this.#pollActiveNext = true;
    return others[position];
  }

  #drop(key: string): void {
    this.#known.delete(key);
    this.#inactiveKeys.delete(key);
  }

  #dropWhere(matches: (message: ChatMessage) => boolean): void {
    for (const [key, message] of this.#known) {
      if (matches(message)) this.#drop(key);
    }
  }
}

export function authorityKey(message: Pick<ChatMessage, "conversationId" | "clientMsgId">): string {
  return JSON.stringify([message.conversationId, message.clientMsgId]);
}

function bySequence(a: ChatMessage, b: ChatMessage): number {
  return (a.sequence ?? 0) - (b.sequence ?? 0) || byText(a.clientMsgId, b.clientMsgId);
}

/** What has no number yet is the newest. */
function newestFirst(a: ChatMessage, b: ChatMessage): number {
  return (b.sequence || Number.MAX_SAFE_INTEGER) - (a.sequence || Number.MAX_SAFE_INTEGER);
}

function byText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}
