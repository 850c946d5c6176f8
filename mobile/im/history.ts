import { CoreError } from "../../core/kernel/CoreError";
import { withDeadline } from "../../core/kernel/deadline";
import {
  type ChatMessage,
  normalizeMessage as checkedMessage,
  hasContent,
} from "../../core/messages/chatMessage";
import type { MessageWindowRequest } from "../../core/messages/pinRecords";
import { authoritativeMessageUpdates } from "../../core/openim/authorityUpdates";
import type { OpenImHistoryPage } from "../../core/openim/library/calls";
import { SessionType, ViewType } from "../../core/openim/library/values";
import {
  type HistoryCursorRow,
  oldestRow,
  readCursorRow,
  readOpenImMessageWindow,
} from "../../core/openim/messageWindows";
import { validateLimit, wireRecord } from "../../core/openim/wireChecks";
import type { HistoryRequest, MessageWindow } from "../../core/session/state/ImClient";
import type { SessionPage } from "../../core/session/state/SessionSnapshot";
import { recipientKey } from "./conversationRows";
import { keepFailedText, normalizeMessage, rememberNonLiveMessages } from "./messages";
import { prepareQuotes, withEditedQuotes } from "./quotes";
import { type AdapterCore, NATIVE_CALL_TIMEOUT_MS } from "./state/AdapterCore";

/** What the person looks at is kept up to date first. */
export async function viewConversation(
  core: AdapterCore,
  conversationId: string,
  messages: readonly ChatMessage[],
): Promise<void> {
  core.requireSession();
  core.authority?.view(conversationId, messages);
}

/** Updates of what the session drops would come back alone, and so would new messages that are still being read. */
export function forgetGroupHistory(core: AdapterCore, id: string): void {
  const conversationId = core.known.conversationIds.get(recipientKey({ kind: "group", id }));
  if (conversationId === undefined) return;
  core.authority?.projection.forget(conversationId);
  core.known.droppedHistories.push(conversationId);
}

export async function loadHistory(
  core: AdapterCore,
  { conversationId, cursor, limit }: HistoryRequest,
): Promise<SessionPage<ChatMessage>> {
  core.authority?.projection.activate(conversationId);
  validateLimit(limit);
  const { generation } = core.requireSession();
  const { rows, isEnd } = await readRows(core, conversationId, cursor ?? "", limit);
  core.assertCurrent(generation);

  const oldest = isEnd ? undefined : oldestRow(readableCursorRows(core, rows));
  if (!isEnd && (!oldest || oldest.clientMsgId === cursor)) {
    throw new Error("历史消息加载失败，请重试。");
  }
  rememberNonLiveMessages(core, rows);
  await prepareQuotes(core, [{ conversationId, messages: rows }]);
  core.assertCurrent(generation);

  const items = await withAuthority(core, readItems(core, rows, conversationId));
  core.assertCurrent(generation);
  return { items, ...(oldest && { nextCursor: oldest.clientMsgId }) };
}

async function readRows(
  core: AdapterCore,
  conversationID: string,
  startClientMsgID: string,
  count: number,
): Promise<{ rows: unknown[]; isEnd: boolean }> {
  const page = wireRecord(await readHistoryPage(core, { conversationID, startClientMsgID, count }));
  if (page.errCode !== 0) throw new Error("历史消息加载失败，请重试。");
  if (!Array.isArray(page.messageList) || typeof page.isEnd !== "boolean") {
    throw new Error("历史消息分页格式无效。");
  }
  return { rows: page.messageList, isEnd: page.isEnd };
}

function readableCursorRows(core: AdapterCore, rows: readonly unknown[]): HistoryCursorRow[] {
  return rows.flatMap((row) => {
    try {
      return [readCursorRow(row)];
    } catch (failure) {
      core.recordFailure("history-page", failure);
      return [];
    }
  });
}

/** A row that can't be read is left out; the page still moves on past it. */
function readItems(
  core: AdapterCore,
  rows: readonly unknown[],
  conversationId: string,
): ChatMessage[] {
  return rows.flatMap((raw) => {
    try {
      if (wireRecord(raw).sessionType === SessionType.Notification) return [];
      const message = normalizeMessage(core, raw, conversationId);
      keepFailedText(core, raw, message);
      return [message];
    } catch (failure) {
      core.recordFailure("history-page", failure);
      return [];
    }
  });
}

/** Brings confirmed messages up to date with the home server's record of edits and revocations. */
async function withAuthority(core: AdapterCore, items: ChatMessage[]): Promise<ChatMessage[]> {
  if (!core.authority || !core.messageMutations || items.length === 0) return items;
  const targets = items.filter(
    (message) => message.status === "server-confirmed" && message.serverMsgId,
  );
  const updates = await core.authority.refresh(targets, {
    reuseInFlightPoll: true,
    projectPage: (page) => {
      const remembered = page.map((update) => core.rememberMessage(update, true));
      // The page itself may come too late to be taken, and no later poll would tell of this again.
      if (remembered.length > 0) {
        core.emit({ type: "messages", messages: remembered, areUpdates: true });
      }
      return remembered;
    },
  });
  const current = replaceUpdated(items, updates);
  const quoting = withEditedQuotes(core, current);
  if (quoting.length > 0) core.emit({ type: "messages", messages: quoting, areUpdates: true });
  return replaceUpdated(current, quoting);
}

function replaceUpdated(items: ChatMessage[], updates: readonly ChatMessage[]): ChatMessage[] {
  const byId = new Map(updates.map((update) => [update.clientMsgId, update]));
  return items.map((message) => byId.get(message.clientMsgId) ?? message);
}

export interface HistoryPageRequest {
  conversationID: string;
  /** "" asks for the newest page. */
  startClientMsgID: string;
  count: number;
}

/** A page that comes too late only fails its reader: the library goes on, and so does the session. */
export function readHistoryPage(
  core: AdapterCore,
  request: HistoryPageRequest,
): Promise<OpenImHistoryPage> {
  const { sdk } = core.requireSession();
  const reading = core.nativeMutation(() =>
    sdk.getAdvancedHistoryMessageList({ ...request, viewType: ViewType.History }),
  );
  return withDeadline(() => reading, {
    timeoutMs: NATIVE_CALL_TIMEOUT_MS,
    timedOut: () => {
      const failure = new CoreError("REQUEST_TIMEOUT", "历史消息读取超时，请在连接恢复后重试。");
      core.recordFailure("history-page", failure);
      return failure;
    },
  });
}

export async function loadMessageWindow(
  core: AdapterCore,
  request: MessageWindowRequest,
): Promise<MessageWindow> {
  const { generation } = core.requireSession();
  if (!core.admissionSession) throw new Error("消息会话已失效。");
  const window = await readOpenImMessageWindow(
    request,
    core.admissionSession,
    core.device.fetch,
    () => core.assertCurrent(generation),
    core.device.randomUuid(),
  );
  rememberNonLiveMessages(core, window.messages);
  const items = window.messages.flatMap((raw) => readWindowRow(core, raw, request.conversationId));
  const updates = authoritativeMessageUpdates(
    window.payload,
    items.filter((message) => hasContent(message) || message.kind === "revoked"),
  );
  core.assertCurrent(generation);
  const { begin, end, maxSequence } = window;
  return { items: replaceUpdated(items, updates), begin, end, maxSequence };
}

function readWindowRow(core: AdapterCore, raw: unknown, conversationId: string): ChatMessage[] {
  try {
    const options = { includeReply: false, remember: false };
    return [checkedMessage(normalizeMessage(core, raw, conversationId, options))];
  } catch (failure) {
    core.recordFailure("history-page", failure);
    return [];
  }
}
