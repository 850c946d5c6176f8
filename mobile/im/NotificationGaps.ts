import type { ChatMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import { sameRecipient } from "../../core/messages/recipient";
import { receptionKey } from "../../core/openim/messageRecords";
import { isWireRecord, type WireRecord, wireRecord } from "../../core/openim/wireChecks";
import type { ImClientEvent } from "../../core/session/state/ImClient";
import { readHistoryPage } from "./history";
import { receptionKeys, recipientOf } from "./messages";
import { receiveMessages } from "./reception";
import type { AdapterCore, MissedMessages } from "./state/AdapterCore";

interface NotificationGap {
  /** Conversation to the highest sequence already accounted for. */
  floors: Map<string, number>;
  attempts: Map<string, { count: number; retryAt: number }>;
  /** None while the connection is still down. */
  expiresAt?: number;
}

const GAP_WINDOW_MS = 120_000;
const MAX_RUNNING = 3;
const MAX_ATTEMPTS = 3;
const FIRST_RETRY_MS = 5000;
const LAST_RETRY_MS = 20_000;
const PAGE_SIZE = 50;
const MAX_PAGES = 4;

/**
 * Looks, after a reconnect, for unread messages that arrived while the connection was away, so that they can
 * still be notified of.
 */
export class NotificationGaps implements MissedMessages {
  readonly #core: AdapterCore;
  #gap: NotificationGap | undefined;
  #retry: ReturnType<typeof setTimeout> | undefined;
  readonly #running = new Map<string, symbol>();

  constructor(core: AdapterCore) {
    this.#core = core;
  }

  reset(): void {
    this.#gap = undefined;
    this.#running.clear();
    this.#cancelRetry();
  }

  /** Opens a gap when an event ends live reception. Runs before the reception gate sees the event. */
  before({ type }: ImClientEvent): void {
    const isDisruption =
      type === "connecting" ||
      type === "disconnected" ||
      type === "sync-started" ||
      type === "sync-failed";
    if (!isDisruption || !this.#core.known.hasCompletedSync || !this.#isLive) return;
    this.#cancelRetry();
    const floors = new Map<string, number>();
    for (const [id, head] of this.#core.known.notificationHeads) {
      const sequence = head.latestMessage?.sequence;
      if (sequence) floors.set(id, sequence);
    }
    this.#gap = { floors, attempts: new Map() };
  }

  after(event: ImClientEvent): void {
    if (event.type === "messages" && !event.areUpdates) this.#account(event.messages);
    if (event.type !== "sync-completed" || !this.#gap) return;
    this.#gap.expiresAt = this.#core.now() + GAP_WINDOW_MS;
    this.scan();
  }

  scan(): void {
    const gap = this.#gap;
    if (gap?.expiresAt === undefined || !this.#isLive) return;
    if (this.#core.now() > gap.expiresAt) {
      this.reset();
      return;
    }
    let retryAt = Number.POSITIVE_INFINITY;
    for (const [id, floor] of gap.floors) {
      if (this.#running.size >= MAX_RUNNING) break;
      const head = this.#core.known.notificationHeads.get(id);
      const ceiling = head?.latestMessage?.sequence ?? 0;
      if (!head || ceiling <= floor || this.#running.has(id)) continue;
      const attempt = gap.attempts.get(id);
      if (attempt && attempt.count >= MAX_ATTEMPTS) continue;
      if (attempt && attempt.retryAt > this.#core.now()) {
        retryAt = Math.min(retryAt, attempt.retryAt);
        continue;
      }
      if (head.unreadCount === 0 || head.notificationsMuted || head.historyCleared) {
        gap.floors.set(id, ceiling);
        continue;
      }
      this.#start(gap, head, floor, ceiling);
    }
    if (retryAt < gap.expiresAt) this.#scheduleRetry(retryAt);
  }

  /** What the library delivers from the floor on, without a hole, is not missing. */
  #account(messages: readonly ChatMessage[]): void {
    const floors = this.#gap?.floors;
    for (const { conversationId, sequence } of messages) {
      const floor = floors?.get(conversationId);
      if (floor !== undefined && sequence === floor + 1) floors?.set(conversationId, sequence);
    }
  }

  get #isLive(): boolean {
    return this.#core.liveReception.capture() !== undefined;
  }

  #isOpen(gap: NotificationGap): boolean {
    return this.#gap === gap && this.#isLive && this.#core.now() <= (gap.expiresAt ?? 0);
  }

  #start(gap: NotificationGap, head: ConversationSummary, floor: number, ceiling: number): void {
    const { id } = head;
    const count = (gap.attempts.get(id)?.count ?? 0) + 1;
    const mark = Symbol(id);
    gap.attempts.set(id, { count, retryAt: Number.POSITIVE_INFINITY });
    this.#running.set(id, mark);

    const succeed = () => {
      if (this.#gap !== gap) return;
      gap.floors.set(id, ceiling);
      gap.attempts.delete(id);
    };
    const fail = () => {
      if (this.#gap !== gap || this.#core.cleanupRequired) return;
      const delay = count === 1 ? FIRST_RETRY_MS : LAST_RETRY_MS;
      gap.attempts.set(id, { count, retryAt: this.#core.now() + delay });
    };
    // Nobody is told of a failure: the attempt is made again, and the messages stay in the chat.
    void this.#recover(gap, head, floor, ceiling)
      .then(succeed, fail)
      .then(() => {
        if (this.#running.get(id) === mark) this.#running.delete(id);
        // Also for a later gap, which had to pass this chat over meanwhile.
        this.scan();
      });
  }

  async #recover(
    gap: NotificationGap,
    head: ConversationSummary,
    floor: number,
    ceiling: number,
  ): Promise<void> {
    const core = this.#core;
    const { generation } = core.requireSession();
    let cursor = "";
    /** Newer messages that nobody has to be told of. */
    let known: WireRecord[] = [];
    for (let page = 0; page < MAX_PAGES; page += 1) {
      this.#assertOpen(gap);
      const request = { conversationID: head.id, startClientMsgID: cursor, count: PAGE_SIZE };
      const result = wireRecord(await readHistoryPage(core, request));
      core.assertCurrent(generation);
      this.#assertOpen(gap);
      const { errCode, messageList, isEnd } = result;
      if (errCode !== 0 || !Array.isArray(messageList) || typeof isEnd !== "boolean") {
        throw new Error("恢复提醒读取失败。");
      }
      const rows = messageList.filter(isWireRecord).sort((a, b) => sequenceOf(a) - sequenceOf(b));
      const missed = rows.filter((row) => sequenceOf(row) > floor && sequenceOf(row) <= ceiling);
      known = await this.#publish([...missed, ...known], head, generation);
      core.assertCurrent(generation);

      const oldest = rows[0];
      if (isEnd || !oldest || sequenceOf(oldest) <= floor) return;
      const next = oldest.clientMsgID;
      if (typeof next !== "string" || next === "" || next === cursor) {
        throw new Error("恢复提醒分页未前进。");
      }
      cursor = next;
    }
  }

  /**
   * Publishes the unseen messages, and with them all that is newer: none of them may stand alone in the history.
   * Gives the rows before them.
   */
  async #publish(
    rows: WireRecord[],
    head: ConversationSummary,
    generation: number,
  ): Promise<WireRecord[]> {
    const unseen = rows.map((row) =>
      row.isRead === false ? this.#unseenKey(row, head) : undefined,
    );
    const recoveryKeys = new Set(unseen.filter((key) => key !== undefined));
    if (recoveryKeys.size === 0) return rows;
    const first = unseen.findIndex((key) => key !== undefined);
    const records = rows.slice(first);
    const keys = [...receptionKeys(this.#core, records)];
    await receiveMessages(this.#core, { records, generation, keys, recoveryKeys });
    return rows.slice(0, first);
  }

  /** None for a row that can't be read: it must not cost the notices of those beside it. */
  #unseenKey(row: WireRecord, head: ConversationSummary): string | undefined {
    const key = receptionKey(row, this.#core.imUserId ?? "");
    if (key === undefined || this.#core.liveReception.hasSeen(key)) return undefined;
    return sameRecipient(recipientOf(this.#core, row), head.recipient) ? key : undefined;
  }

  #assertOpen(gap: NotificationGap): void {
    if (!this.#isOpen(gap)) throw new Error("旧恢复提醒窗口已结束。");
  }

  #scheduleRetry(at: number): void {
    if (this.#retry !== undefined) return;
    this.#retry = setTimeout(
      () => {
        this.#retry = undefined;
        this.scan();
      },
      // The device's clock may have been put back.
      Math.min(LAST_RETRY_MS, Math.max(0, at - this.#core.now())),
    );
  }

  #cancelRetry(): void {
    clearTimeout(this.#retry);
    this.#retry = undefined;
  }
}

function sequenceOf(row: WireRecord): number {
  return typeof row.seq === "number" ? row.seq : 0;
}
