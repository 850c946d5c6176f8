import type { AccountScope } from "../../kernel/accountScope";
import type { InstanceDescriptor } from "../../kernel/instance";
import type { ImCredentials } from "../../kernel/signInRecords";
import type { PrivateAttachmentReference } from "../../messages/attachments";
import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
  TextMessage,
} from "../../messages/chatMessage";
import type { ConversationSummary } from "../../messages/chats/ConversationSummary";
import type { PrivateImageReference } from "../../messages/images";
import type { MessageRevocation } from "../../messages/MessageRevocationRegistry";
import type { GroupMentions } from "../../messages/mentionRecords";
import type { MessageWindowRequest } from "../../messages/pinRecords";
import type { ImRecipient } from "../../messages/recipient";
import type { ReplyReference } from "../../messages/replyReference";
import type {
  Contact,
  ContactPage,
  FriendApplicationPage,
  FriendApplicationsRequest,
  RequestFriendInput,
  RespondFriendApplicationInput,
} from "../../social/contacts/contacts";
import type { CreateGroupInput } from "../../social/createGroupInput";
import type {
  GroupApplication,
  GroupApplicationLookup,
  GroupApplicationPage,
  GroupApplicationsRequest,
  RequestJoinGroupInput,
  RespondGroupApplicationInput,
} from "../../social/groupApplicationRecords";
import type {
  GroupMemberLookupRequest,
  GroupMemberPage,
  GroupMemberPresence,
  GroupMembersRequest,
} from "../../social/groupMembers";
import type {
  InviteGroupMembersInput,
  RemoveGroupMemberInput,
  SetGroupMemberMuteInput,
  SetGroupMemberNicknameInput,
  SetGroupMemberRoleInput,
  SetGroupMuteInput,
  TransferGroupOwnerInput,
  UpdateGroupInfoInput,
} from "../../social/groupOperationInputs";
import type {
  GroupDetails,
  GroupPage,
  GroupPageRequest,
  GroupSummary,
} from "../../social/groupRecords";
import type { SessionPage, SessionPageRequest } from "./SessionSnapshot";
import type { TextEditRequest } from "./textEditJournal";

export interface ImLoginRequest {
  readonly scope: AccountScope;
  readonly im: ImCredentials;
  readonly endpoints: InstanceDescriptor["im"];
  readonly capabilities?: InstanceDescriptor["capabilities"];
  /** Aborts when the session ends: the only cancellation the client is ever handed. */
  readonly signal: AbortSignal;
}

export interface DeletedMessage {
  conversationId: string;
  clientMsgId: string;
  sequence?: number | undefined;
}

export interface ClearedHistory {
  conversationId: string;
  throughSequence: number;
}

export type ImClientEvent =
  | { type: "connecting" }
  | { type: "connected" }
  | { type: "disconnected" }
  | { type: "sync-started" }
  | { type: "sync-completed" }
  | { type: "sync-failed" }
  | { type: "auth-expired" }
  /** `recoverable`: the session goes on, and "message-authority-recovered" clears the error. */
  | { type: "error"; error: unknown; recoverable?: boolean | undefined }
  | { type: "message-authority-recovered" }
  /** `areUpdates`: they are no new messages, but older ones as they are now. */
  | { type: "messages"; messages: readonly ChatMessage[]; areUpdates?: boolean | undefined }
  | { type: "messages-revoked"; revocations: readonly MessageRevocation[] }
  | { type: "messages-deleted"; messages: readonly DeletedMessage[] }
  | { type: "conversations"; conversations: readonly ConversationSummary[] }
  | {
      type: "conversations-deleted";
      conversationIds: readonly string[];
      /** Exactly one boundary for each id. */
      clearedThrough: readonly ClearedHistory[];
    }
  | { type: "contacts-changed" }
  | { type: "groups-changed"; joinedGroupId?: string | undefined };

export interface ConversationsRequest extends SessionPageRequest {
  query?: string | undefined;
}

export interface HistoryRequest extends SessionPageRequest {
  conversationId: string;
}

export interface MessageWindow {
  items: ChatMessage[];
  begin: number;
  end: number;
  maxSequence: number;
}

export interface ConversationOptionsInput {
  conversationId: string;
  isPinned?: boolean | undefined;
  notificationsMuted?: boolean | undefined;
}

export interface SendTextInput {
  conversationId: string;
  recipient: ImRecipient;
  text: string;
  replyTo?: ReplyReference | undefined;
  mentions?: GroupMentions | undefined;
}

export interface SendImageInput {
  conversationId: string;
  recipient: ImRecipient;
  image: PrivateImageReference;
}

export interface SendAttachmentInput {
  conversationId: string;
  recipient: ImRecipient;
  attachment: PrivateAttachmentReference;
}

/** Names one message of one account. */
export interface MessageKey {
  scopeKey: string;
  conversationId: string;
  clientMsgId: string;
}

/**
 * The messaging client under a session. It holds at most one signed-in account, accepts overlapping
 * calls, and reports everything that changes through its events. Operations that return `void`
 * acknowledge by resolving with undefined; what they changed is read back. The session checks every
 * record it is handed.
 */
export interface ImClient {
  /** Called once per connect, before `login`. Returns the operation that ends the subscription. */
  subscribe(listener: (event: ImClientEvent) => void): () => void;
  login(request: ImLoginRequest): Promise<unknown>;
  /** Resolves once the client holds no session any more. */
  logout(): Promise<unknown>;
  recoverConnection(): Promise<void>;

  /** `assertCurrent` throws when nobody takes the page any more. */
  listConversations(
    request: ConversationsRequest,
    assertCurrent: () => void,
  ): Promise<SessionPage<ConversationSummary>>;
  loadConversationById?(conversationId: string): Promise<ConversationSummary | undefined>;
  /** `isCurrent` answers false when the caller lost interest and throws when the connection changed. */
  openConversation(recipient: ImRecipient, isCurrent: () => boolean): Promise<ConversationSummary>;
  /** The row, or a newer one, also arrives as a "conversations" event. */
  setConversationOptions(input: ConversationOptionsInput): Promise<ConversationSummary>;
  deleteConversation(conversationId: string): Promise<ClearedHistory>;
  deleteMessage(message: MessageKey & { sequence: number }): Promise<unknown>;
  /** Forgets own messages that the service never confirmed. Without ids, all those of the conversation. */
  discardMessages?(conversationId: string, clientMsgIds?: readonly string[]): Promise<void>;
  /** The new unread count arrives as a "conversations" event. */
  markConversationRead(conversationId: string): Promise<unknown>;

  /** The chat that the person looks at, with its loaded messages: changes of them should show soon. */
  viewConversation?(conversationId: string, messages: readonly ChatMessage[]): Promise<void>;
  /** What was loaded of the group is dropped, to be read anew: what has arrived by now would stand alone. */
  forgetGroupHistory?(groupId: string): void;
  loadHistory(request: HistoryRequest): Promise<SessionPage<ChatMessage>>;
  loadMessageWindow(request: MessageWindowRequest): Promise<MessageWindow>;

  createTextMessage(input: SendTextInput): Promise<TextMessage>;
  /** The message is kept at once, and goes out when `permission` has resolved. */
  sendText(message: TextMessage, permission?: Promise<unknown>): Promise<ChatMessage>;
  createImageMessage(input: SendImageInput): Promise<ImageMessage>;
  sendImage(message: ImageMessage): Promise<ChatMessage>;
  createAttachmentMessage(input: SendAttachmentInput): Promise<AttachmentMessage>;
  sendAttachment(message: AttachmentMessage): Promise<ChatMessage>;

  editTextMessage(request: TextEditRequest): Promise<ChatMessage>;
  /** Resolves with the edited message when an edit of unknown outcome has taken effect. */
  reconcileTextEdit?(request: TextEditRequest): Promise<ChatMessage>;
  revokeMessage(message: MessageKey): Promise<void>;

  listFriends(request: SessionPageRequest): Promise<ContactPage>;
  lookupFriends(userIds: string[]): Promise<Contact[]>;
  listFriendApplications(request: FriendApplicationsRequest): Promise<FriendApplicationPage>;
  requestFriend(input: RequestFriendInput): Promise<void>;
  respondFriendApplication(input: RespondFriendApplicationInput): Promise<void>;
  deleteFriend(userId: string): Promise<void>;
  addBlockedUser(userId: string): Promise<void>;
  removeBlockedUser(userId: string): Promise<void>;

  listJoinedGroups(request: GroupPageRequest): Promise<GroupPage>;
  listGroupApplications(request: GroupApplicationsRequest): Promise<GroupApplicationPage>;
  getGroupApplication(request: GroupApplicationLookup): Promise<GroupApplication | null>;
  getGroupDetails(groupId: string): Promise<GroupDetails>;
  listGroupMembers(request: GroupMembersRequest): Promise<GroupMemberPage>;
  /** One entry for each requested user, in request order. */
  lookupGroupMembers(request: GroupMemberLookupRequest): Promise<GroupMemberPresence[]>;
  createGroup(input: CreateGroupInput): Promise<GroupSummary>;
  findCreatedGroup?(input: CreateGroupInput): Promise<GroupSummary | null>;
  quitGroup(groupId: string): Promise<void>;
  dismissGroup(groupId: string): Promise<void>;

  updateGroupInfo(input: UpdateGroupInfoInput): Promise<void>;
  inviteGroupMembers(input: InviteGroupMembersInput): Promise<void>;
  removeGroupMember(input: RemoveGroupMemberInput): Promise<void>;
  setGroupMemberMute(input: SetGroupMemberMuteInput): Promise<void>;
  setGroupMute(input: SetGroupMuteInput): Promise<void>;
  setGroupMemberRole(input: SetGroupMemberRoleInput): Promise<void>;
  setGroupMemberNickname(input: SetGroupMemberNicknameInput): Promise<void>;
  transferGroupOwner(input: TransferGroupOwnerInput): Promise<void>;
  requestJoinGroup(input: RequestJoinGroupInput): Promise<void>;
  respondGroupApplication(input: RespondGroupApplicationInput): Promise<void>;

  changeDirectTyping?(
    conversationId: string,
    peerUserId: string,
    typing: boolean,
  ): Promise<unknown>;
  getDirectTyping?(conversationId: string, peerUserId: string): Promise<boolean>;
}
