import type { ConversationAssetsRequest } from "../messages/assetRecords";
import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
  TextMessage,
} from "../messages/chatMessage";
import type { ConversationSummary } from "../messages/chats/ConversationSummary";
import type { ConversationAsset } from "../messages/history/assetEntries";
import type { MessageWindowRequest } from "../messages/pinRecords";
import type { ImRecipient } from "../messages/recipient";
import type {
  Contact,
  ContactPage,
  FriendApplication,
  FriendApplicationPage,
  FriendApplicationsRequest,
  RequestFriendInput,
  RespondFriendApplicationInput,
} from "../social/contacts/contacts";
import type { CreateGroupInput } from "../social/createGroupInput";
import type {
  GroupApplication,
  GroupApplicationLookup,
  GroupApplicationPage,
  GroupApplicationsRequest,
  RequestJoinGroupInput,
  RespondGroupApplicationInput,
} from "../social/groupApplicationRecords";
import type { GroupExitInput, ReconcileGroupExitInput } from "../social/groupExit";
import type {
  GroupMemberLookupRequest,
  GroupMemberPage,
  GroupMemberPresence,
  GroupMembersRequest,
} from "../social/groupMembers";
import type {
  InviteGroupMembersInput,
  ReconcileGroupMutationInput,
  RemoveGroupMemberInput,
  SetGroupMemberMuteInput,
  SetGroupMemberNicknameInput,
  SetGroupMemberRoleInput,
  SetGroupMuteInput,
  TransferGroupOwnerInput,
  UpdateGroupInfoInput,
} from "../social/groupOperationInputs";
import type {
  GroupDetails,
  GroupPage,
  GroupPageRequest,
  GroupSummary,
} from "../social/groupRecords";
import { listConversationAssets } from "./assetPages";
import { connect, logout, recoverConnection } from "./connection";
import * as contacts from "./contactOperations";
import * as conversations from "./conversations";
import { createGroup, reconcileGroupCreation } from "./groups/groupCreation";
import * as exits from "./groups/groupExits";
import * as management from "./groups/groupManagement";
import * as groups from "./groups/groupReads";
import * as history from "./history";
import { revokeMessage } from "./revocation";
import * as sending from "./sending";
import type { PersistedGroupJoin } from "./state/groupJoinJournal";
import type {
  GroupExitCheck,
  GroupExitState,
  GroupMutationCheck,
  GroupMutationState,
} from "./state/groupReceipts";
import type {
  ConversationOptionsInput,
  ConversationsRequest,
  HistoryRequest,
  ImClient,
  MessageWindow,
  SendAttachmentInput,
  SendImageInput,
  SendTextInput,
} from "./state/ImClient";
import { SessionCore } from "./state/SessionCore";
import type {
  ConnectInput,
  LogoutOptions,
  SessionControllerOptions,
  SessionPage,
  SessionPageRequest,
  SessionSnapshot,
} from "./state/SessionSnapshot";
import type { TextEditReceipt } from "./state/textEditJournal";
import * as textEdits from "./textEdits";

/**
 * The chat session of one signed-in account: screens read its snapshot and call its operations.
 * Every operation needs the phase "ready" unless it says otherwise, and fails with a text for the user.
 */
export class SessionController {
  readonly #core: SessionCore;

  constructor(im: ImClient, options: SessionControllerOptions = {}) {
    this.#core = new SessionCore(im, options);
  }

  get snapshot(): SessionSnapshot {
    return this.#core.current;
  }

  /** Calls the listener at once and after every change; returns the operation that ends it. */
  subscribe(listener: (snapshot: SessionSnapshot) => void): () => void {
    return this.#core.subscribe(listener);
  }

  /** Fires when the sign-in ends, for what goes on when its page is left. */
  get signal(): AbortSignal | undefined {
    return this.#core.lease?.signal;
  }

  get supportsGroupAdmission(): boolean {
    return this.#core.connection.admissionSupported;
  }

  get supportsGroupMentions(): boolean {
    return this.#core.connection.groupMentionsSupported;
  }

  get supportsGroupMedia(): boolean {
    return this.#core.connection.groupMediaSupported;
  }

  get supportsGroupAvatar(): boolean {
    return this.#core.connection.groupAvatarSupported;
  }

  get allowsPermanentMemberMute(): boolean {
    return this.#core.connection.permanentMemberMuteAllowed;
  }

  // The connection

  /** Checks its input at the call; resolves once the account is logged in. The snapshot tells the rest. */
  connect(input: ConnectInput): Promise<void> {
    return connect(this.#core, input);
  }

  /** Works in every phase. */
  logout(options: LogoutOptions = {}): Promise<void> {
    return logout(this.#core, options);
  }

  recoverConnection(): Promise<void> {
    return recoverConnection(this.#core);
  }

  // Conversations

  listConversations(request: ConversationsRequest): Promise<SessionPage<ConversationSummary>> {
    return conversations.listConversations(this.#core, request);
  }

  loadConversationById(conversationId: string): Promise<ConversationSummary | undefined> {
    return conversations.loadConversationById(this.#core, conversationId);
  }

  openConversation(
    recipient: ImRecipient,
    options: { isCurrent?: (() => boolean) | undefined } = {},
  ): Promise<ConversationSummary> {
    return conversations.openConversation(this.#core, recipient, options);
  }

  markConversationRead(conversationId: string): Promise<void> {
    return conversations.markConversationRead(this.#core, conversationId);
  }

  setConversationOptions(input: ConversationOptionsInput): Promise<ConversationSummary> {
    return conversations.setConversationOptions(this.#core, input);
  }

  deleteConversation(conversationId: string): Promise<void> {
    return conversations.deleteConversation(this.#core, conversationId);
  }

  deleteMessage(message: ChatMessage): Promise<void> {
    return conversations.deleteMessage(this.#core, message);
  }

  changeDirectTyping(conversationId: string, peerUserId: string, typing: boolean): Promise<void> {
    return conversations.changeDirectTyping(this.#core, conversationId, peerUserId, typing);
  }

  getDirectTyping(conversationId: string, peerUserId: string): Promise<boolean> {
    return conversations.getDirectTyping(this.#core, conversationId, peerUserId);
  }

  // History

  /** Changes when the loaded history of a chat was dropped: it begins anew then, with the newest page. */
  historyEpoch(recipient: ImRecipient): string {
    return history.historyEpoch(this.#core, recipient);
  }

  /** The chat that the person looks at: what changes there shows soon. */
  viewConversation(conversationId: string): void {
    history.viewConversation(this.#core, conversationId);
  }

  loadHistory(request: HistoryRequest): Promise<SessionPage<ChatMessage>> {
    return history.loadHistory(this.#core, request);
  }

  loadMessageWindow(request: MessageWindowRequest): Promise<MessageWindow> {
    return history.loadMessageWindow(this.#core, request);
  }

  /** Rises whenever a message read outside the loaded history may have changed. */
  get locatedMessageRevision(): number {
    return this.#core.locatedRevision;
  }

  /** Works in every phase, on what the session holds. */
  messageById(
    conversationId: string,
    clientMsgId: string,
    sentAtMs?: number,
  ): ChatMessage | undefined {
    return history.messageById(this.#core, conversationId, clientMsgId, sentAtMs);
  }

  /** Raw pages hold every entry as it was read, for callers that resolve them against the snapshot. */
  listConversationAssets(
    request: ConversationAssetsRequest,
    raw = false,
  ): Promise<SessionPage<ConversationAsset>> {
    return listConversationAssets(this.#core, request, raw);
  }

  // Sending

  /** `onCreated` gets the new message's client id; `beforeSubmit` runs right before it is sent. */
  sendText(
    input: SendTextInput,
    onCreated?: (clientMsgId: string) => void,
    beforeSubmit?: () => void,
  ): Promise<ChatMessage> {
    return sending.sendText(this.#core, input, onCreated, beforeSubmit);
  }

  retryText(message: TextMessage): Promise<ChatMessage> {
    return sending.retryText(this.#core, message);
  }

  sendImage(input: SendImageInput): Promise<ChatMessage> {
    return sending.sendImage(this.#core, input);
  }

  retryImage(message: ImageMessage): Promise<ChatMessage> {
    return sending.retryImage(this.#core, message);
  }

  sendAttachment(input: SendAttachmentInput): Promise<ChatMessage> {
    return sending.sendAttachment(this.#core, input);
  }

  retryAttachment(message: AttachmentMessage): Promise<ChatMessage> {
    return sending.retryAttachment(this.#core, message);
  }

  // Edits and revocation

  /** Works in every phase. */
  textEditReceipt(message: TextMessage): TextEditReceipt | undefined {
    return textEdits.textEditReceipt(this.#core, message);
  }

  editTextMessage(message: TextMessage, text: string): Promise<TextMessage> {
    return textEdits.editTextMessage(this.#core, message, text);
  }

  reconcileTextEdit(message: TextMessage): Promise<TextMessage> {
    return textEdits.reconcileTextEdit(this.#core, message);
  }

  revokeMessage(message: TextMessage): Promise<void> {
    return revokeMessage(this.#core, message);
  }

  // Contacts

  listFriends(request: SessionPageRequest): Promise<ContactPage> {
    return contacts.listFriends(this.#core, request);
  }

  lookupFriends(userIds: readonly string[]): Promise<Contact[]> {
    return contacts.lookupFriends(this.#core, userIds);
  }

  listFriendApplications(request: FriendApplicationsRequest): Promise<FriendApplicationPage> {
    return contacts.listFriendApplications(this.#core, request);
  }

  /** Works in every phase. */
  incomingFriendApplicationStatus(
    application: FriendApplication,
  ): FriendApplication["status"] | undefined {
    return contacts.incomingFriendApplicationStatus(this.#core, application);
  }

  requestFriend(input: RequestFriendInput): Promise<void> {
    return contacts.requestFriend(this.#core, input);
  }

  respondFriendApplication(
    input: RespondFriendApplicationInput,
    createdAtMs?: number,
  ): Promise<void> {
    return contacts.respondFriendApplication(this.#core, input, createdAtMs);
  }

  deleteFriend(userId: string): Promise<void> {
    return contacts.deleteFriend(this.#core, userId);
  }

  addBlockedUser(userId: string): Promise<void> {
    return contacts.addBlockedUser(this.#core, userId);
  }

  removeBlockedUser(userId: string): Promise<void> {
    return contacts.removeBlockedUser(this.#core, userId);
  }

  // Groups

  listJoinedGroups(request: GroupPageRequest): Promise<GroupPage> {
    return groups.listJoinedGroups(this.#core, request);
  }

  listGroupApplications(request: GroupApplicationsRequest): Promise<GroupApplicationPage> {
    return groups.listGroupApplications(this.#core, request);
  }

  getGroupApplication(request: GroupApplicationLookup): Promise<GroupApplication | null> {
    return groups.getGroupApplication(this.#core, request);
  }

  getGroupDetails(groupId: string): Promise<GroupDetails> {
    return groups.getGroupDetails(this.#core, groupId);
  }

  listGroupMembers(request: GroupMembersRequest): Promise<GroupMemberPage> {
    return groups.listGroupMembers(this.#core, request);
  }

  lookupGroupMembers(request: GroupMemberLookupRequest): Promise<GroupMemberPresence[]> {
    return groups.lookupGroupMembers(this.#core, request);
  }

  createGroup(input: CreateGroupInput): Promise<GroupSummary> {
    return createGroup(this.#core, input);
  }

  reconcileGroupCreation(input: CreateGroupInput): Promise<GroupSummary> {
    return reconcileGroupCreation(this.#core, input);
  }

  // Leaving and dismissing groups

  quitGroup(groupId: string): Promise<void> {
    return exits.quitGroup(this.#core, groupId);
  }

  dismissGroup(groupId: string): Promise<void> {
    return exits.dismissGroup(this.#core, groupId);
  }

  /** A repeated call with the same operation id never submits twice. */
  exitGroup(input: GroupExitInput): Promise<void> {
    return exits.exitGroup(this.#core, input);
  }

  reconcileGroupExit(input: ReconcileGroupExitInput): Promise<GroupExitCheck> {
    return exits.reconcileGroupExit(this.#core, input);
  }

  /** Works in every phase. */
  getGroupExitState(groupId: string): GroupExitState {
    return exits.getGroupExitState(this.#core, groupId);
  }

  /** Works in every phase. */
  listGroupExitStates(): GroupExitState[] {
    return exits.listGroupExitStates(this.#core);
  }

  // Group management. A repeated call with the same operation id never submits twice.

  updateGroupInfo(input: UpdateGroupInfoInput): Promise<void> {
    return management.updateGroupInfo(this.#core, input);
  }

  inviteGroupMembers(input: InviteGroupMembersInput): Promise<void> {
    return management.inviteGroupMembers(this.#core, input);
  }

  removeGroupMember(input: RemoveGroupMemberInput): Promise<void> {
    return management.removeGroupMember(this.#core, input);
  }

  setGroupMemberMute(input: SetGroupMemberMuteInput): Promise<void> {
    return management.setGroupMemberMute(this.#core, input);
  }

  setGroupMute(input: SetGroupMuteInput): Promise<void> {
    return management.setGroupMute(this.#core, input);
  }

  setGroupMemberRole(input: SetGroupMemberRoleInput): Promise<void> {
    return management.setGroupMemberRole(this.#core, input);
  }

  setGroupMemberNickname(input: SetGroupMemberNicknameInput): Promise<void> {
    return management.setGroupMemberNickname(this.#core, input);
  }

  transferGroupOwner(input: TransferGroupOwnerInput, signal?: AbortSignal): Promise<void> {
    return management.transferGroupOwner(this.#core, input, signal);
  }

  /** `isCurrent` asks whether the join is still wanted, and limits it to groups that anyone may join. */
  requestJoinGroup(input: RequestJoinGroupInput, isCurrent?: () => boolean): Promise<void> {
    return management.requestJoinGroup(this.#core, input, isCurrent);
  }

  respondGroupApplication(input: RespondGroupApplicationInput): Promise<void> {
    return management.respondGroupApplication(this.#core, input);
  }

  reconcileGroupMutation(input: ReconcileGroupMutationInput): Promise<GroupMutationCheck> {
    return management.reconcileGroupMutation(this.#core, input);
  }

  /** Works in every phase. */
  getGroupMutationState(groupId: string): GroupMutationState {
    return management.getGroupMutationState(this.#core, groupId);
  }

  /** Join requests whose outcome this device has not seen. Works in every phase. */
  getPendingGroupJoins(): PersistedGroupJoin[] {
    return management.getPendingGroupJoins(this.#core);
  }

  forgetGroupJoin(groupId: string, clientOperationId: string): Promise<void> {
    return management.forgetGroupJoin(this.#core, groupId, clientOperationId);
  }
}
