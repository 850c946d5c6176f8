import { CoreError } from "../../../core/kernel/CoreError";
import { recoverHistoryInBackground } from "../../../core/session/chat/cachedHistory";
import { HistoryRecoveryTimer } from "../../../core/session/chat/HistoryRecoveryTimer";
import type { ChatPage } from "./ChatPage";
import {
  advanceHistoryBridge,
  type BridgeTimer,
  beginHistoryBridge,
  FIRST_HISTORY_PAGE,
  followHistory,
  type HistoryBridge,
  type HistoryPage,
  initialHistoryPage,
  pauseHistoryBridge,
  startHistoryBridgeTiming,
} from "./historyBridge";

const OLDER_PAGE = 30;
const MONTH_PAGE = 60;
const MAX_MONTH_PAGES = 40;

/** Fills one open chat with its history, one load of any kind at a time. */
export class ChatHistory {
  readonly timer: BridgeTimer;
  readonly #page: ChatPage;
  /** Rises to make every running load stale. */
  #epoch = 0;
  #isLoading = false;
  /** Names the date picker's newest wish. */
  #pickerTurn = 0;
  #seenRevision: number;
  /** Which of the session's histories of the chat the page shows. */
  #historyEpoch: string;
  #wasReady = false;

  constructor(page: ChatPage, monotonicNow: (() => number) | undefined) {
    this.#page = page;
    this.timer = new HistoryRecoveryTimer(monotonicNow);
    this.#historyEpoch = page.session.historyEpoch(page.conversation.recipient);
    this.#seenRevision = page.memory.recoveryRevision ?? page.value.snapshot.recoveryRevision;
  }

  /** Whether an older page may be loaded without being asked for. */
  get canLoadOlder(): boolean {
    const { historyInitialized, olderCursor, historyFailed, bridging } = this.#page.getSnapshot();
    return (
      this.#page.isLive &&
      !this.#isLoading &&
      historyInitialized &&
      olderCursor !== undefined &&
      !historyFailed &&
      !bridging
    );
  }

  /** Starts what the chat needs now: its first page, or the messages missed meanwhile. */
  follow(): void {
    const page = this.#page;
    const { phase, recoveryRevision } = page.value.snapshot;
    if (this.#wasReady && phase !== "ready") {
      this.timer.invalidate();
      if (page.memory.initialized) this.#openBridge();
      this.#interrupt();
    }
    this.#wasReady = phase === "ready";
    const historyEpoch = page.session.historyEpoch(page.conversation.recipient);
    if (historyEpoch !== this.#historyEpoch) {
      this.#historyEpoch = historyEpoch;
      followHistory(page.memory, historyEpoch);
      this.#beginAnew();
    }
    if (!page.isLive) return;
    page.session.viewConversation(page.conversation.id);
    if (!page.getSnapshot().historyInitialized) {
      void this.loadFirst();
    } else if (this.#seenRevision !== recoveryRevision || page.memory.historyBridge) {
      // Whatever is being read began before the gap.
      if (this.#seenRevision !== recoveryRevision) this.#interrupt();
      this.#seenRevision = recoveryRevision;
      this.#setBridge(page.memory.historyBridge ?? beginHistoryBridge(page.messages, undefined));
      void this.recover();
    }
  }

  readonly retry = (): void => {
    const { historyInitialized, bridging } = this.#page.getSnapshot();
    if (!historyInitialized) void this.loadFirst();
    else if (bridging) void this.recover();
    else void this.loadOlder();
  };

  loadFirst(): Promise<void> {
    return this.#run(async (isCurrent) => {
      const page = await initialHistoryPage(this.#page.memory, () =>
        this.#read(FIRST_HISTORY_PAGE),
      );
      if (isCurrent()) this.#accept(page);
    });
  }

  readonly loadOlder = (): Promise<void> =>
    this.#run(async (isCurrent) => {
      const cursor = this.#reached();
      const page = await this.#read(cursor ? OLDER_PAGE : FIRST_HISTORY_PAGE, cursor);
      if (!isCurrent()) return;
      if (cursor !== undefined && page.nextCursor === cursor) throw stuckCursor();
      this.#accept(page);
    });

  /** Where the next older page starts. A search may have read on from where this page stopped. */
  #reached(): string | undefined {
    const { olderCursor } = this.#page.getSnapshot();
    const rows = this.#page.messages.filter(({ status }) => status === "server-confirmed");
    const isPassed = rows.some(({ clientMsgId }) => clientMsgId === olderCursor);
    return isPassed ? rows[0]?.clientMsgId : olderCursor;
  }

  recover(): Promise<void> {
    const { memory } = this.#page;
    return this.#run((isCurrent) =>
      recoverHistoryInBackground(isCurrent, async () => {
        if (!memory.historyBridge) return true;
        const bridge = startHistoryBridgeTiming(memory.historyBridge, this.timer);
        memory.historyBridge = bridge;
        const { cursor } = bridge;
        const page = await this.#read(cursor ? OLDER_PAGE : FIRST_HISTORY_PAGE, cursor);
        if (!isCurrent()) return true;
        this.#setBridge(advanceHistoryBridge(bridge, page, this.timer));
        return memory.historyBridge === undefined;
      }),
    );
  }

  /** Loads older pages until one reaches back before the time; for the date picker. */
  readonly loadUntil = async (time: number): Promise<void> => {
    const page = this.#page;
    const { historyInitialized, bridging, picker } = page.getSnapshot();
    const start = this.#reached();
    if (!picker || !start || !historyInitialized || bridging || !page.isLive) return;
    // An old text that never arrived says nothing of the history around it.
    const reachesBack = page.messages.some(
      ({ status, sentAtMs }) => status === "server-confirmed" && sentAtMs < time,
    );
    if (reachesBack) return;

    // An older page that is on its way is the first of those that are read here.
    this.#interrupt();
    this.#pickerTurn += 1;
    const [turn, epoch] = [this.#pickerTurn, this.#epoch];
    const isCurrent = () => turn === this.#pickerTurn && epoch === this.#epoch && page.isLive;
    this.#isLoading = true;
    page.change({ picker: { ...picker, busy: true, failed: false } });
    let failed = false;
    try {
      await this.#readUntil(time, start, isCurrent);
    } catch {
      failed = isCurrent();
    }
    if (epoch === this.#epoch) this.#isLoading = false;
    const open = page.getSnapshot().picker;
    if (open && turn === this.#pickerTurn)
      page.change({ picker: { ...open, busy: false, failed } });
  };

  async #readUntil(time: number, start: string, isCurrent: () => boolean): Promise<void> {
    let cursor: string | undefined = start;
    for (let count = 0; cursor !== undefined && count < MAX_MONTH_PAGES; count += 1) {
      const { items, nextCursor }: HistoryPage = await this.#read(MONTH_PAGE, cursor);
      if (!isCurrent()) return;
      if (nextCursor === cursor) throw stuckCursor();
      cursor = nextCursor;
      this.#setCursor(cursor);
      if (items.some(({ sentAtMs }) => sentAtMs < time)) return;
    }
  }

  /** The picker closed or opened at another day: a month that still loads no longer matters. */
  abandonMonth(): void {
    this.#pickerTurn += 1;
  }

  /** The person put the app away: messages may be missed from here on. */
  leaveFront(): void {
    this.timer.invalidate();
    if (this.#page.memory.initialized) this.#openBridge();
    this.#interrupt();
  }

  /** The page is covered by another one, or closes. */
  pause(): void {
    const { memory } = this.#page;
    this.timer.invalidate();
    if (memory.historyBridge) memory.historyBridge = pauseHistoryBridge(memory.historyBridge);
    this.#interrupt();
  }

  close(): void {
    this.pause();
    this.#page.memory.recoveryRevision = this.#seenRevision;
  }

  /** The session has dropped what it had loaded of the chat. */
  #beginAnew(): void {
    this.timer.invalidate();
    this.#interrupt();
    this.#setCursor(undefined);
    this.#setBridge(undefined);
    this.#page.change({ historyInitialized: false, historyFailed: false, atBottom: true });
  }

  /** The person cleared the chat. What came after that stays, and there may be more of it to load. */
  clear(): void {
    const page = this.#page;
    page.pins.latest();
    if (page.messages.some(({ status }) => status === "server-confirmed")) return;
    this.#setCursor(undefined);
    page.memory.offset = 0;
    page.change({ atBottom: true });
  }

  #interrupt(): void {
    this.#epoch += 1;
    this.#isLoading = false;
    this.#page.change({ historyLoading: false });
  }

  async #run(load: (isCurrent: () => boolean) => Promise<void>): Promise<void> {
    const page = this.#page;
    if (this.#isLoading || !page.isLive) return;
    const epoch = this.#epoch;
    const isCurrent = () => epoch === this.#epoch && page.isLive;
    this.#isLoading = true;
    page.change({ historyLoading: true, historyFailed: false });
    try {
      await load(isCurrent);
    } catch {
      // The page says so and offers to try again; what was loaded stays.
      if (isCurrent()) page.change({ historyFailed: true });
    }
    if (epoch !== this.#epoch) return;
    this.#isLoading = false;
    page.change({ historyLoading: false });
  }

  #read(limit: number, cursor?: string): Promise<HistoryPage> {
    const { session, conversation } = this.#page;
    return session.loadHistory({
      conversationId: conversation.id,
      limit,
      ...(cursor !== undefined && { cursor }),
    });
  }

  #accept({ nextCursor }: HistoryPage): void {
    this.#page.memory.initialized = true;
    this.#setCursor(nextCursor);
    // The page is drawn once for the end of the load and for what it found.
    this.#page.change({ historyInitialized: true, historyLoading: false });
  }

  #setCursor(cursor: string | undefined): void {
    this.#page.memory.cursor = cursor;
    this.#page.change({ olderCursor: cursor });
  }

  #openBridge(): void {
    const { memory, messages } = this.#page;
    this.#setBridge(beginHistoryBridge(messages, memory.historyBridge));
  }

  #setBridge(bridge: HistoryBridge | undefined): void {
    this.#page.memory.historyBridge = bridge;
    this.#page.change({ bridging: bridge !== undefined });
  }
}

const stuckCursor = () => new CoreError("INVALID_RESPONSE", "历史游标未推进。");
