import { CoreError } from "../../../core/kernel/CoreError";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type {
  HistoryRecoveryTimer,
  HistoryRecoveryToken,
} from "../../../core/session/chat/HistoryRecoveryTimer";
import type { SessionPage } from "../../../core/session/state/SessionSnapshot";
import type { ChatMemory } from "./ChatMemory";

/**
 * Closes the gap that an interruption leaves in a chat's history: pages are read from the newest
 * message back until one holds a message that was known before.
 */
export interface HistoryBridge {
  /** The confirmed messages at the interruption, by client id. */
  readonly anchors: ReadonlySet<string>;
  /** Where the next page starts; the newest message when absent. */
  readonly cursor?: string | undefined;
  readonly visited?: ReadonlySet<string> | undefined;
  readonly timing?: { readonly token: HistoryRecoveryToken | undefined } | undefined;
}

export type BridgeCompletion = "confirmed-boundary" | "source-ended";
export type BridgeTimer = HistoryRecoveryTimer<BridgeCompletion>;
export type HistoryPage = SessionPage<ChatMessage>;

/** How many messages a chat loads first. */
export const FIRST_HISTORY_PAGE = 10;

/** The chat list reads first pages ahead; the chat joins a read that is under way. */
export function initialHistoryPage(
  memory: ChatMemory,
  read: () => Promise<HistoryPage>,
): Promise<HistoryPage> {
  if (memory.initialPage) return memory.initialPage;
  const page = read();
  memory.initialPage = page;
  const forget = () => {
    if (memory.initialPage === page) memory.initialPage = undefined;
  };
  page.then(forget, forget);
  return page;
}

/** Forgets what is known of a chat's history: it is read anew from the newest page. */
export function forgetHistory(memory: ChatMemory): void {
  memory.initialized = false;
  memory.cursor = undefined;
  memory.initialPage = undefined;
  memory.historyBridge = undefined;
  memory.offset = 0;
  memory.readingRow = undefined;
}

/** Forgets a history that the session has dropped. `epoch`: of the one that it has now. */
export function followHistory(memory: ChatMemory, epoch: string): void {
  if (memory.historyEpoch === epoch) return;
  memory.historyEpoch = epoch;
  forgetHistory(memory);
}

/** Opens a bridge in every chat that has history. `messages` are those known before the interruption. */
export function interruptCachedHistories(
  memories: ReadonlyMap<string, ChatMemory>,
  messages: readonly ChatMessage[],
): void {
  const opened = new Map<string, Set<string>>();
  for (const [conversationId, memory] of memories) {
    memory.initialPage = undefined;
    if (!memory.initialized) continue;
    if (memory.historyBridge) {
      memory.historyBridge = { anchors: memory.historyBridge.anchors };
    } else {
      const anchors = new Set<string>();
      opened.set(conversationId, anchors);
      memory.historyBridge = { anchors };
    }
  }
  if (opened.size === 0) return;
  for (const { status, conversationId, clientMsgId } of messages) {
    if (status === "server-confirmed") opened.get(conversationId)?.add(clientMsgId);
  }
}

/** A bridge that is already open keeps its anchors and starts over. */
export function beginHistoryBridge(
  messages: readonly ChatMessage[],
  open: HistoryBridge | undefined,
): HistoryBridge {
  if (open) return { anchors: open.anchors };
  const confirmed = messages.filter(({ status }) => status === "server-confirmed");
  return { anchors: new Set(confirmed.map(({ clientMsgId }) => clientMsgId)) };
}

export function startHistoryBridgeTiming(bridge: HistoryBridge, timer: BridgeTimer): HistoryBridge {
  if (bridge.timing) return bridge;
  const token = timer.begin({
    hasConfirmedBoundary: bridge.anchors.size > 0,
    startsAtLatest: bridge.cursor === undefined,
  });
  return { ...bridge, timing: { token } };
}

export function pauseHistoryBridge({ timing: _timing, ...bridge }: HistoryBridge): HistoryBridge {
  return bridge;
}

/** The bridge after one more page; undefined once it is closed. */
export function advanceHistoryBridge(
  bridge: HistoryBridge,
  { items, nextCursor }: HistoryPage,
  timer?: BridgeTimer,
): HistoryBridge | undefined {
  const isReached = items.some(
    ({ status, clientMsgId }) => status === "server-confirmed" && bridge.anchors.has(clientMsgId),
  );
  if (isReached || nextCursor === undefined) {
    timer?.complete(bridge.timing?.token, isReached ? "confirmed-boundary" : "source-ended");
    return undefined;
  }
  if (nextCursor === bridge.cursor || bridge.visited?.has(nextCursor)) {
    throw new CoreError("INVALID_RESPONSE", "历史游标未推进。");
  }
  const visited = new Set(bridge.visited).add(nextCursor);
  return { ...bridge, cursor: nextCursor, visited };
}

/**
 * Decides once a chat whether less than a screen of history lies above the rows that are seen first.
 * All heights are in points; `available` is the space for rows in the list.
 */
export function claimEntryHistoryBuffer(
  memory: ChatMemory,
  rowsBottom: number,
  available: number,
  listHeight: number,
): boolean {
  if (memory.entryBufferChecked || available <= 0 || listHeight <= 0) return false;
  if (rowsBottom <= available + 1) return false;
  memory.entryBufferChecked = true;
  return rowsBottom - available < listHeight;
}
