import { CoreError } from "../../kernel/CoreError";
import type { ImRecipient } from "../../messages/recipient";
import type { GroupHistoryWindow } from "../../social/groupHistoryRecords";

type ReadWindow = (groupId: string, signal: AbortSignal) => Promise<GroupHistoryWindow | undefined>;

interface Entry {
  task?: Promise<void> | undefined;
  window?: GroupHistoryWindow;
  /** The connection was lost since the window was read: it judges until it has been read again. */
  isOld?: boolean;
}

interface DatedMessage {
  readonly sentAtMs?: number | undefined;
  /** 0 or absent while it is unknown. */
  readonly sequence?: number | undefined;
}

/** Knows which group messages lie within this account's membership, as the home server tells it. */
export class GroupHistoryAccess {
  readonly #read: ReadWindow | undefined;
  readonly #entries = new Map<string, Entry>();
  #instanceId: string | undefined;
  /** The server has answered with a window before, so it may not stop doing so. */
  #supported = false;
  /** The server keeps no windows: everything may be shown. */
  #legacy = false;

  constructor(read: ReadWindow | undefined) {
    this.#read = read;
  }

  get isLimited(): boolean {
    return this.#read !== undefined;
  }

  bind(instanceId: string): void {
    if (instanceId === this.#instanceId) return;
    this.#instanceId = instanceId;
    this.#supported = false;
    this.reset();
  }

  reset(groupId?: string): void {
    if (groupId !== undefined) {
      this.#entries.delete(groupId);
      return;
    }
    this.#entries.clear();
    this.#legacy = false;
  }

  /** After a lost connection anything may have changed. What is shown stays until `renew` says otherwise. */
  markOld(): void {
    for (const [groupId, { window }] of [...this.#entries]) {
      // A new entry in any case: what is being read now was asked for before the loss.
      if (window) this.#entries.set(groupId, { window, isOld: true });
      else this.#entries.delete(groupId);
    }
  }

  get oldGroups(): string[] {
    return [...this.#entries].flatMap(([groupId, { isOld }]) => (isOld ? groupId : []));
  }

  /** Reads an old window again; returns whether it grants something else. The old one stays when that fails. */
  async renew(groupId: string, signal: AbortSignal): Promise<boolean> {
    const entry = this.#entries.get(groupId);
    if (!this.#read || !entry?.window) return false;
    const { window: former } = entry;
    const wasLegacy = this.#legacy;
    this.#accept(entry, groupId, await this.#ask(this.#read, groupId, signal, entry));
    return wasLegacy !== this.#legacy || !grantsSame(former, entry.window);
  }

  /** Reads the windows that are missing for the items; returns undefined when none has to be waited for. */
  prepare(
    items: readonly { readonly recipient: ImRecipient }[],
    signal: AbortSignal,
  ): Promise<void> | undefined {
    const read = this.#read;
    if (!read || this.#legacy) return undefined;
    const running = new Set<Promise<void>>();
    for (const { recipient } of items) {
      if (recipient.kind !== "group") continue;
      const entry = this.#entries.get(recipient.id) ?? this.#start(read, recipient.id, signal);
      if (entry.task) running.add(entry.task);
    }
    if (running.size === 0) return undefined;
    return allDone(running);
  }

  /** Whether messages of the chat can be judged now. */
  isKnown(recipient: ImRecipient): boolean {
    if (recipient.kind !== "group" || !this.#read || this.#legacy) return true;
    return this.#entries.get(recipient.id)?.window !== undefined;
  }

  allows(recipient: ImRecipient, message: DatedMessage): boolean {
    if (recipient.kind !== "group" || !this.#read || this.#legacy) return true;
    const window = this.#entries.get(recipient.id)?.window;
    if (!window || window.sinceMs > (message.sentAtMs ?? 0)) return false;
    const sequence = message.sequence ?? 0;
    // Not numbered yet: a message of today, readable as long as the membership lasts.
    if (sequence === 0) return window.maxSequence === 0;
    return (
      sequence >= window.minSequence && (window.maxSequence === 0 || sequence <= window.maxSequence)
    );
  }

  #start(read: ReadWindow, groupId: string, signal: AbortSignal): Entry {
    const entry: Entry = {};
    this.#entries.set(groupId, entry);
    entry.task = this.#load(read, groupId, signal, entry);
    // Every waiter sees the failure; a read that lost its waiters must not count as unhandled.
    entry.task.catch(() => {});
    return entry;
  }

  async #load(read: ReadWindow, groupId: string, signal: AbortSignal, entry: Entry): Promise<void> {
    try {
      this.#accept(entry, groupId, await this.#ask(read, groupId, signal, entry));
    } catch (failure) {
      if (this.#entries.get(groupId) === entry) this.#entries.delete(groupId);
      throw failure;
    }
  }

  async #ask(
    read: ReadWindow,
    groupId: string,
    signal: AbortSignal,
    entry: Entry,
  ): Promise<GroupHistoryWindow | undefined> {
    const window = await read(groupId, signal).catch((failure: unknown) => {
      // Lost with its connection. The row of the chat would show no message until the next one comes.
      const isLost = failure instanceof CoreError && failure.code === "NETWORK_ERROR";
      return isLost ? read(groupId, signal) : Promise.reject(failure);
    });
    if (signal.aborted || this.#entries.get(groupId) !== entry) {
      throw new CoreError("STALE_SESSION", "入群身份已变化，请重新读取。");
    }
    if (!window && this.#supported) {
      throw new CoreError("INCOMPATIBLE_INSTANCE", "服务器暂时无法确认这次入群的历史范围。");
    }
    return window;
  }

  #accept(entry: Entry, groupId: string, window: GroupHistoryWindow | undefined): void {
    this.#legacy = !window;
    this.#supported ||= window !== undefined;
    // Without a window the entry stands for the server, which is asked again after a lost connection.
    entry.window = window ?? { groupId, minSequence: 0, maxSequence: 0, sinceMs: 0 };
    entry.task = undefined;
    entry.isOld = false;
  }
}

function grantsSame(a: GroupHistoryWindow, b: GroupHistoryWindow): boolean {
  return (
    a.minSequence === b.minSequence && a.maxSequence === b.maxSequence && a.sinceMs === b.sinceMs
  );
}

/** Waits for every task, then fails with the first failure. */
async function allDone(tasks: Iterable<Promise<void>>): Promise<void> {
  for (const result of await Promise.allSettled(tasks)) {
    if (result.status === "rejected") throw result.reason;
  }
}
