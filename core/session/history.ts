import { jsonKey } from "../../lib/jsonKey";
import { CoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import { type ChatMessage, normalizeMessage } from "../messages/chatMessage";
import { ConversationIdSchema } from "../messages/chats/ConversationSummary";
import { findSnapshotConversation } from "../messages/chats/snapshotConversations";
import { findHistoryMessage } from "../messages/history/sessionHistory";
import {
  MAX_WINDOW_SEQUENCES,
  type MessageWindowRequest,
  MessageWindowRequestSchema,
} from "../messages/pinRecords";
import { type ImRecipient, sameRecipient } from "../messages/recipient";
import { prepareGroupHistory, receiveBatch } from "./incoming";
import { locatedMessageKey, rememberLocatedMessages } from "./locatedMessages";
import type { HistoryRequest, MessageWindow } from "./state/ImClient";
import type { SessionCore } from "./state/SessionCore";
import { type SessionPage, SessionPageRequestSchema } from "./state/SessionSnapshot";
import {
  projectStoredMessages,
  validateImageScope,
  visibleHistoryMessage,
} from "./state/visibility";

const HistoryRequestSchema = SessionPageRequestSchema.extend({
  conversationId: ConversationIdSchema,
});

export function viewConversation(core: SessionCore, conversationId: string): void {
  const { current, connection } = core;
  connection.viewedConversationId = conversationId;
  if (current.phase !== "ready") return;
  const loaded = current.messages.filter((message) => message.conversationId === conversationId);
  // Without it changes show a little later.
  core.im.viewConversation?.(conversationId, loaded).catch(() => undefined);
}

/** Names the epoch of a chat's loaded history. In another one it has begun anew: what was loaded before is gone. */
export function historyEpoch(
  { connection, current }: SessionCore,
  { kind, id }: ImRecipient,
): string {
  const starts = kind === "group" ? connection.groupHistoryStarts.get(id) : undefined;
  return jsonKey(current.generation, starts ?? 0);
}

/** Reads the next older page of a chat, merges it into the loaded history and gives a copy of it. */
export async function loadHistory(
  core: SessionCore,
  request: HistoryRequest,
): Promise<SessionPage<ChatMessage>> {
  const lease = core.requireReady();
  const input = HistoryRequestSchema.parse(request);
  const recipient = loadedRecipient(core, input.conversationId);
  const epoch = recipient && historyEpoch(core, recipient);
  return core.measured(lease, "history-page", async () => {
    for (;;) {
      const { messageDeletionRevision } = core.current;
      try {
        return await readPage(core, lease, input);
      } catch (failure) {
        // A message that was deleted meanwhile ends the reading. Then the page is read once more.
        const { phase, messageDeletionRevision: latest } = core.current;
        if (phase !== "ready" || latest === messageDeletionRevision) throw failure;
        // An older page continues what was loaded, and would stand alone now.
        if (input.cursor && recipient && historyEpoch(core, recipient) !== epoch) throw failure;
      }
    }
  });
}

function loadedRecipient(
  { current: { conversations, messages } }: SessionCore,
  id: string,
): ImRecipient | undefined {
  const row = findSnapshotConversation(conversations, id);
  return (row ?? messages.find(({ conversationId }) => conversationId === id))?.recipient;
}

async function readPage(
  core: SessionCore,
  lease: SessionLease,
  input: HistoryRequest,
): Promise<SessionPage<ChatMessage>> {
  const page = await core.runRead(lease, () => core.im.loadHistory(input));
  const items = page.items.map(normalizeMessage);
  if (items.some((message) => message.conversationId !== input.conversationId)) {
    throw new CoreError("INVALID_MESSAGE", "历史消息不属于请求的会话。");
  }
  await receiveBatch(core, lease, items, "page");
  core.scope.assertCurrent(lease);
  // A copy: what a caller does to its page must not reach the snapshot.
  return { ...page, items: structuredClone([...projectStoredMessages(core, items)]) };
}

/** Reads the messages around a place in a chat. They are found by id afterwards, not in the history. */
export async function loadMessageWindow(
  core: SessionCore,
  request: MessageWindowRequest,
): Promise<MessageWindow> {
  const lease = core.requireReady();
  const input = MessageWindowRequestSchema.parse(request);
  const window = await core.runRead(lease, () => core.im.loadMessageWindow(input));
  const items = window.items.map(normalizeMessage);
  const fits = (message: ChatMessage) =>
    message.scopeKey === lease.scope.scopeKey &&
    message.conversationId === input.conversationId &&
    sameRecipient(message.recipient, input.recipient);
  if (items.length > MAX_WINDOW_SEQUENCES || !items.every(fits)) {
    throw new CoreError("INVALID_MESSAGE", "历史定位响应不匹配。");
  }
  const visible = await readVisible(core, lease, items);
  rememberLocatedMessages(core, visible);
  return { ...window, items: [...visible] };
}

/** Checks messages that do not go into the loaded history, and gives what may be shown of them. */
export async function readVisible(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
): Promise<readonly ChatMessage[]> {
  await prepareGroupHistory(core, lease, messages);
  core.scope.assertCurrent(lease);
  for (const message of messages) validateImageScope(core, lease, message);
  return projectStoredMessages(core, messages);
}

/** The message as the user may see it, from the loaded history or read outside of it. */
export function messageById(
  core: SessionCore,
  conversationId: string,
  clientMsgId: string,
  sentAtMs?: number,
): ChatMessage | undefined {
  const scopeKey = core.current.scope?.scopeKey;
  if (scopeKey === undefined) return undefined;
  const { locatedMessages, revocations } = core.connection;
  const key = { scopeKey, conversationId, clientMsgId, sentAtMs };
  const message =
    findHistoryMessage(core.current.messages, key) ??
    locatedMessages.get(locatedMessageKey({ conversationId, clientMsgId }));
  const visible = message?.scopeKey === scopeKey ? visibleHistoryMessage(core, message) : undefined;
  return visible && revocations.redactNormalized(visible);
}
