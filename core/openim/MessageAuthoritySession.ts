import type { ChatMessage } from "../messages/chatMessage";
import { authoritativeMessageUpdates, c2cReadUpdates } from "./authorityUpdates";
import { authorityKey, MessageAuthorityProjection } from "./MessageAuthorityProjection";

export interface MessageAuthorityOptions {
  /** Whether the server keeps the state of messages at all. */
  enabled: boolean;
  ownUserId: string;
  read: (targets: readonly ChatMessage[]) => Promise<unknown>;
  /** What the chat on screen quotes of messages that are not held. */
  quoted?: () => ChatMessage[];
  /** Fails once the login is no longer the current one. */
  assertCurrent: () => void;
  canPoll: () => boolean;
  /** Called after every poll with the messages that it changed, which may be none. */
  apply: (updates: readonly ChatMessage[]) => void;
  onError: (failure: unknown) => void;
  onRecovered: () => void;
}

export interface AuthorityRefreshOptions {
  /** Takes the answer of a running poll when that poll covers every target. */
  reuseInFlightPoll?: boolean;
  /** Gets the updates in place of `apply`; what it returns is the result. */
  projectPage?: (updates: readonly ChatMessage[]) => ChatMessage[];
}

interface Poll {
  task: Promise<ChatMessage[]>;
  targets: ReadonlyMap<string, ChatMessage>;
}

const POLL_INTERVAL_MS = 5000;

/** Keeps the messages of one login in step with the home server's record of edits, readings and revocations. */
export class MessageAuthoritySession {
  readonly projection = new MessageAuthorityProjection();
  readonly #options: MessageAuthorityOptions;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #poll: Poll | undefined;
  #pending: Promise<unknown> | undefined;
  /** What a notice wants to be read before any regular turn, as it is then. */
  #due: (() => ChatMessage[])[] = [];
  #disposed = false;
  #errorReported = false;

  constructor(options: MessageAuthorityOptions) {
    this.#options = options;
  }

  get enabled(): boolean {
    return this.#options.enabled;
  }

  start(): void {
    if (!this.enabled || this.#disposed || this.#timer !== undefined) return;
    const tick = () => {
      if (this.#disposed) return;
      this.invalidate();
      this.#timer = setTimeout(tick, POLL_INTERVAL_MS);
    };
    this.#timer = setTimeout(tick, POLL_INTERVAL_MS);
  }

  dispose(): void {
    this.#disposed = true;
    clearTimeout(this.#timer);
    this.projection.clear();
  }

  /**
   * The chat that the person looks at, with its loaded messages: those that had to make room for others are kept
   * up to date again.
   */
  view(conversationId: string, messages: readonly ChatMessage[]): void {
    if (this.#disposed || !this.projection.activate(conversationId)) return;
    for (const message of messages) {
      const { clientMsgId } = message;
      if (!this.projection.get(conversationId, clientMsgId)) this.projection.remember(message);
    }
    this.notice();
  }

  /** Some message has changed, nobody says which: those on screen are read first, and soon. */
  notice(): void {
    if (this.#disposed || !this.enabled) return;
    const { quoted } = this.#options;
    this.#due = this.projection.activeTargets().map((poll) => () => this.#held(poll));
    // An empty one would bring a regular turn forward.
    if (quoted && quoted().length > 0) this.#due.push(quoted);
    this.invalidate();
  }

  /** Asks for a poll, unless a reading is under way. */
  invalidate(): void {
    if (this.#pending || this.#poll || this.#disposed || !this.enabled) return;
    if (!this.#options.canPoll()) return;
    const targets = this.#nextTargets();
    if (targets.length === 0) return;

    const poll: Poll = { task: this.#read(targets, {}), targets: byKey(targets) };
    this.#poll = poll;
    const free = () => {
      if (this.#poll === poll) this.#poll = undefined;
    };
    const goOn = () => {
      free();
      this.#readDue();
    };
    // After a failure the next turn goes on.
    poll.task.then(goOn, (failure: unknown) => {
      free();
      this.#reportFailure(failure);
    });
  }

  #readDue(): void {
    if (this.#due.length > 0) this.invalidate();
  }

  #nextTargets(): ChatMessage[] {
    for (let due = this.#due.shift(); due; due = this.#due.shift()) {
      const targets = due();
      if (targets.length > 0) return targets;
    }
    return this.projection.targets();
  }

  /** Some may have changed or gone since the notice. */
  #held(messages: readonly ChatMessage[]): ChatMessage[] {
    return messages.flatMap(({ conversationId, clientMsgId }) => {
      return this.projection.get(conversationId, clientMsgId) ?? [];
    });
  }

  /** Marks own messages as read. */
  receipts(list: unknown): void {
    this.#options.assertCurrent();
    const updates = c2cReadUpdates(list, this.#options.ownUserId, this.projection.messages());
    const remembered = updates.map((update) =>
      this.projection.remember(this.enabled ? this.#withServerReadTime(update) : update),
    );
    this.#options.apply(remembered);
    if (this.enabled) this.invalidate();
  }

  async refresh(
    targets: readonly ChatMessage[] = this.projection.targets(),
    options: AuthorityRefreshOptions = {},
  ): Promise<readonly ChatMessage[]> {
    while (this.#pending && this.#canRead(targets)) {
      // The one before may fail; that is its caller's matter.
      await this.#pending.catch(() => undefined);
    }
    if (!this.#canRead(targets)) return targets;

    const poll = options.reuseInFlightPoll ? this.#coveringPoll(targets) : undefined;
    if (poll) {
      const updates = await poll.task.catch(() => undefined);
      if (updates) {
        const keys = byKey(targets);
        return updates.filter((update) => keys.has(authorityKey(update)));
      }
      this.#options.assertCurrent();
      return this.refresh(targets, options);
    }

    const reading = this.#read(targets, options);
    this.#pending = reading;
    try {
      return await reading;
    } finally {
      if (this.#pending === reading) this.#pending = undefined;
      this.#readDue();
    }
  }

  #canRead(targets: readonly ChatMessage[]): boolean {
    return this.enabled && !this.#disposed && targets.length > 0;
  }

  async #read(
    targets: readonly ChatMessage[],
    { projectPage }: AuthorityRefreshOptions,
  ): Promise<ChatMessage[]> {
    // Whoever asked finishes first: `#poll` and `#pending` are set before anything is read.
    await Promise.resolve();
    this.#options.assertCurrent();
    const { forgetRevision } = this.projection;
    const response = await this.#options.read(targets);
    this.#options.assertCurrent();
    if (this.#disposed) throw new Error("消息会话已失效。");

    const remembered = this.#rememberUpdates(response, targets, forgetRevision);
    let result: ChatMessage[];
    if (projectPage) {
      result = projectPage(remembered);
    } else {
      this.#options.apply(remembered.filter((message) => !targets.includes(message)));
      // Applying them may have changed more than was read: a quote follows the edit of what it quotes.
      result = remembered.map((message) => {
        return this.projection.get(message.conversationId, message.clientMsgId) ?? message;
      });
    }
    this.#options.assertCurrent();
    if (this.#errorReported) {
      this.#errorReported = false;
      this.#options.onRecovered();
    }
    return result;
  }

  #rememberUpdates(
    response: unknown,
    targets: readonly ChatMessage[],
    forgetRevision: number,
  ): ChatMessage[] {
    // Without it, what is not held now had to make room for others: its reader still wants the truth.
    const wasForgotten = this.projection.forgetRevision !== forgetRevision;
    const asked = byKey(targets);
    const isDistinct = asked.size === targets.length;
    return authoritativeMessageUpdates(response, targets).flatMap((update) => {
      const held = this.projection.get(update.conversationId, update.clientMsgId);
      if (!held && !wasForgotten) return [update];
      const target = asked.get(authorityKey(update));
      const isSame =
        held &&
        target &&
        held.scopeKey === update.scopeKey &&
        held.senderId === update.senderId &&
        held.serverMsgId === target.serverMsgId &&
        held.sequence === target.sequence;
      if (!isSame) return [];
      const isNews = update !== target;
      const replaces = held === target && isDistinct && !(isNews && update.kind === "revoked");
      return [this.projection.remember(update, replaces ? held : undefined)];
    });
  }

  #coveringPoll(targets: readonly ChatMessage[]): Poll | undefined {
    const poll = this.#poll;
    const isCovered = (target: ChatMessage) => {
      const polled = poll?.targets.get(authorityKey(target));
      return polled !== undefined && isSameIdentity(polled, target);
    };
    return poll && targets.every(isCovered) ? poll : undefined;
  }

  /** Only the server's own record says when a message was read first. */
  #withServerReadTime(update: ChatMessage): ChatMessage {
    const { readAtMs: _, ...rest } = update;
    const readAtMs = this.projection.get(update.conversationId, update.clientMsgId)?.readAtMs;
    return (readAtMs === undefined ? rest : { ...rest, readAtMs }) as ChatMessage;
  }

  #reportFailure(failure: unknown): void {
    if (this.#errorReported || this.#disposed) return;
    try {
      this.#options.assertCurrent();
    } catch {
      // The login is over: nobody waits for this poll any more.
      return;
    }
    this.#errorReported = true;
    this.#options.onError(failure);
  }
}

function byKey(messages: readonly ChatMessage[]): Map<string, ChatMessage> {
  const index = new Map<string, ChatMessage>();
  for (const message of messages) {
    const key = authorityKey(message);
    if (!index.has(key)) index.set(key, message);
  }
  return index;
}

function isSameIdentity(polled: ChatMessage, target: ChatMessage): boolean {
  return (
    polled.scopeKey === target.scopeKey &&
    polled.serverMsgId === target.serverMsgId &&
    polled.sequence === target.sequence &&
    polled.senderId === target.senderId &&
    polled.recipient.kind === target.recipient.kind &&
    polled.recipient.id === target.recipient.id &&
    (polled.editRevision ?? 0) >= (target.editRevision ?? 0)
  );
}
