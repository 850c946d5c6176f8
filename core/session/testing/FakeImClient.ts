import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
  TextMessage,
} from "../../messages/chatMessage";
import type { ConversationSummary } from "../../messages/chats/ConversationSummary";
import type { MessageWindowRequest } from "../../messages/pinRecords";
import type { ImRecipient } from "../../messages/recipient";
import type {
  Contact,
  ContactPage,
  FriendApplication,
  FriendApplicationPage,
  FriendApplicationsRequest,
} from "../../social/contacts/contacts";
import type {
  ClearedHistory,
  ConversationOptionsInput,
  ConversationsRequest,
  HistoryRequest,
  ImClient,
  ImClientEvent,
  ImLoginRequest,
  MessageKey,
  MessageWindow,
  SendAttachmentInput,
  SendImageInput,
  SendTextInput,
} from "../state/ImClient";
import type { SessionPage } from "../state/SessionSnapshot";
import type { TextEditRequest } from "../state/textEditJournal";
import { FakeGroups } from "./FakeGroups";

/**
 * A messaging service of one account in memory. It keeps chats, messages, friends and groups, and reports
 * changes as events. A test that needs another answer replaces the operation on its own instance.
 */
export class FakeImClient extends FakeGroups implements ImClient {
  readonly chats = new Map<string, ConversationSummary>();
  readonly messages: ChatMessage[] = [];
  readonly friends: Contact[] = [];
  readonly applications: FriendApplication[] = [];
  request: ImLoginRequest | undefined;
  /** Sent texts by the client id of their message: more than one of an id is a doubled message. */
  readonly sent: string[] = [];
  #listener: ((event: ImClientEvent) => void) | undefined;
  #created = 0;

  get subscribed(): boolean {
    return this.#listener !== undefined;
  }

  emit(event: ImClientEvent): void {
    this.#listener?.(event);
  }

  /** The events of a connection that comes up and synchronises. */
  emitReady(): void {
    this.emit({ type: "connected" });
    this.emit({ type: "sync-started" });
    this.emit({ type: "sync-completed" });
  }

  /** Puts a message of someone else, or of another device, on the service and reports it. */
  receive(...messages: ChatMessage[]): void {
    for (const message of messages) this.store(message);
    this.emit({ type: "messages", messages });
  }

  store(message: ChatMessage): void {
    const position = this.messages.findIndex((known) => known.clientMsgId === message.clientMsgId);
    if (position < 0) this.messages.push(message);
    else this.messages[position] = message;
  }

  addChat(chat: Partial<ConversationSummary> & { id: string }): ConversationSummary {
    const recipient = { kind: "user", id: chat.id.replace("chat-", "") } as const;
    const row = { title: chat.id, unreadCount: 0, recipient, ...chat };
    this.chats.set(row.id, row);
    return row;
  }

  subscribe(listener: (event: ImClientEvent) => void): () => void {
    this.#listener = listener;
    return () => {
      if (this.#listener === listener) this.#listener = undefined;
    };
  }

  async login(request: ImLoginRequest): Promise<void> {
    this.request = request;
    this.ownUserId = request.im.userId;
  }

  async logout(): Promise<void> {
    this.request = undefined;
  }

  async recoverConnection(): Promise<void> {}

  async listConversations(
    request: ConversationsRequest,
  ): Promise<SessionPage<ConversationSummary>> {
    const rows = [...this.chats.values()].filter((row) => row.title.includes(request.query ?? ""));
    return pageOf(rows, request);
  }

  async loadConversationById(id: string): Promise<ConversationSummary | undefined> {
    return this.chats.get(id);
  }

  async openConversation(recipient: ImRecipient): Promise<ConversationSummary> {
    const known = [...this.chats.values()].find(
      (row) => row.recipient.kind === recipient.kind && row.recipient.id === recipient.id,
    );
    return known ?? this.addChat({ id: `chat-${recipient.id}`, recipient });
  }

  async setConversationOptions({
    conversationId,
    ...flags
  }: ConversationOptionsInput): Promise<ConversationSummary> {
    const row = this.addChat({ ...this.#chat(conversationId), ...flags });
    this.emit({ type: "conversations", conversations: [row] });
    return row;
  }

  async deleteConversation(conversationId: string): Promise<ClearedHistory> {
    const sequences = this.#history(conversationId).map(({ sequence = 0 }) => sequence);
    return { conversationId, throughSequence: Math.max(0, ...sequences) };
  }

  async deleteMessage(): Promise<void> {}
  async discardMessages(
    _conversationId: string,
    _clientMsgIds?: readonly string[],
  ): Promise<void> {}

  async markConversationRead(conversationId: string): Promise<void> {
    const row = this.addChat({ ...this.#chat(conversationId), unreadCount: 0 });
    this.emit({ type: "conversations", conversations: [row] });
  }

  #chat(id: string): ConversationSummary {
    const row = this.chats.get(id);
    if (!row) throw new Error(`no chat ${id}`);
    return row;
  }

  #history(conversationId: string): ChatMessage[] {
    return this.messages.filter((message) => message.conversationId === conversationId);
  }

  async loadHistory(request: HistoryRequest): Promise<SessionPage<ChatMessage>> {
    const newestFirst = this.#history(request.conversationId).reverse();
    const page = pageOf(newestFirst, request);
    return { ...page, items: page.items.reverse() };
  }

  async loadMessageWindow(request: MessageWindowRequest): Promise<MessageWindow> {
    const { begin, end, conversationId } = request;
    const items = this.#history(conversationId).filter(
      ({ sequence = 0 }) => sequence >= begin && sequence <= end,
    );
    return { items, begin, end, maxSequence: this.messages.length };
  }

  #newMessage({ conversationId, recipient }: { conversationId: string; recipient: ImRecipient }) {
    this.#created += 1;
    return {
      scopeKey: this.request?.scope.scopeKey ?? "",
      conversationId,
      recipient,
      clientMsgId: `own-${this.#created}`,
      senderId: this.ownUserId,
      sentAtMs: Date.now(),
      sequence: 0,
      status: "pending" as const,
    };
  }

  async createTextMessage(input: SendTextInput): Promise<TextMessage> {
    const { text, replyTo, mentions } = input;
    return { ...this.#newMessage(input), kind: "text", text, replyTo, mentions };
  }

  async createImageMessage(input: SendImageInput): Promise<ImageMessage> {
    return { ...this.#newMessage(input), kind: "image", image: input.image };
  }

  async createAttachmentMessage(input: SendAttachmentInput): Promise<AttachmentMessage> {
    return { ...this.#newMessage(input), kind: "attachment", attachment: input.attachment };
  }

  async sendText(message: TextMessage, permission?: Promise<unknown>): Promise<ChatMessage> {
    await permission;
    return this.#send(message);
  }

  async sendImage(message: ImageMessage): Promise<ChatMessage> {
    return this.#send(message);
  }

  async sendAttachment(message: AttachmentMessage): Promise<ChatMessage> {
    return this.#send(message);
  }

  #send(message: ChatMessage): ChatMessage {
    this.sent.push(message.clientMsgId);
    const confirmed: ChatMessage = {
      ...message,
      status: "server-confirmed",
      serverMsgId: `server-${message.clientMsgId}`,
      sequence: this.messages.length + 1,
    };
    this.store(confirmed);
    return confirmed;
  }

  async editTextMessage(request: TextEditRequest): Promise<ChatMessage> {
    const message = this.messages.find(({ clientMsgId }) => clientMsgId === request.clientMsgId);
    if (message?.kind !== "text") throw new Error(`no text ${request.clientMsgId}`);
    const edited = {
      ...message,
      text: request.text,
      editRevision: request.expectedRevision + 1,
      editedAtMs: Date.now(),
      editOperationId: request.clientOperationId,
    };
    this.store(edited);
    return edited;
  }

  async reconcileTextEdit(request: TextEditRequest): Promise<ChatMessage> {
    const message = this.messages.find(({ clientMsgId }) => clientMsgId === request.clientMsgId);
    if (message?.editOperationId !== request.clientOperationId) throw new Error("not edited");
    return message as ChatMessage;
  }

  async revokeMessage(_message: MessageKey): Promise<void> {}

  async listFriends(request: { cursor?: string; limit: number }): Promise<ContactPage> {
    return pageOf(this.friends, request);
  }

  async lookupFriends(userIds: string[]): Promise<Contact[]> {
    return this.friends.filter(({ userId }) => userIds.includes(userId));
  }

  async listFriendApplications(request: FriendApplicationsRequest): Promise<FriendApplicationPage> {
    const party = request.direction === "incoming" ? "to" : "from";
    const own = this.applications.filter((item) => item[party].userId === this.ownUserId);
    return pageOf(own, request);
  }

  async requestFriend(): Promise<void> {}
  async respondFriendApplication(): Promise<void> {}
  async deleteFriend(): Promise<void> {}
  async addBlockedUser(): Promise<void> {}
  async removeBlockedUser(): Promise<void> {}
}

/** The cursor is the number of items before the page. */
export function pageOf<Item>(
  items: readonly Item[],
  { cursor = "0", limit }: { cursor?: string | undefined; limit: number },
): SessionPage<Item> {
  const end = Number(cursor) + limit;
  const page = { items: items.slice(Number(cursor), end) };
  return end < items.length ? { ...page, nextCursor: String(end) } : page;
}
