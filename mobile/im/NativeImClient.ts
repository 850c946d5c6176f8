import type { MessageReceptionReceipt } from "../../core/notifications/MessageReceptionGate";
import type { OpenImLoader } from "../../core/openim/library/library";
import type { ImClient, ImClientEvent } from "../../core/session/state/ImClient";
import type { GroupManagementRequest } from "../../core/social/groupOperationInputs";
import { repeatBoundaries } from "./clearBoundaries";
import { logout, recoverConnection } from "./connection";
import * as conversations from "./conversations";
import * as deletions from "./deletions";
import * as edits from "./edits";
import * as friends from "./groups/friends";
import * as groupAdmission from "./groups/groupAdmission";
import * as groupLifecycle from "./groups/groupLifecycle";
import { manageGroup } from "./groups/groupManagement";
import * as groupMembers from "./groups/groupMembers";
import * as groups from "./groups/groups";
import * as history from "./history";
import { login } from "./login";
import * as mediaSending from "./mediaSending";
import { NotificationGaps } from "./NotificationGaps";
import { repeatQuotes } from "./quotes";
import * as sending from "./sending";
import { AdapterCore, type AdapterDevice } from "./state/AdapterCore";
import type { ApplicationReceipt, MessageReceptionSource } from "./state/MessageReceptionSource";
import { OpenQuestions } from "./state/OpenQuestions";

/** The messaging client over the messaging service's client library. */
export class NativeImClient implements ImClient, MessageReceptionSource {
  readonly #core: AdapterCore;

  constructor(loadLibrary: OpenImLoader, device: AdapterDevice) {
    const core = new AdapterCore(loadLibrary, device);
    const isLive = () => core.liveReception.capture() !== undefined;
    core.gaps = new NotificationGaps(core);
    core.openBoundaries = new OpenQuestions(isLive, (targets) => repeatBoundaries(core, targets));
    core.openQuotes = new OpenQuestions(isLive, (groups) => repeatQuotes(core, groups));
    this.#core = core;
  }

  subscribe(listener: (event: ImClientEvent) => void) {
    return listen(this.#core.listeners, listener);
  }
  subscribeLiveMessages(listener: (receipt: MessageReceptionReceipt) => void) {
    return listen(this.#core.liveListeners, listener);
  }
  subscribeRecoveredMessages(listener: (receipt: MessageReceptionReceipt) => void) {
    return listen(this.#core.recoveryListeners, listener);
  }
  subscribeApplications(listener: (receipt: ApplicationReceipt) => void) {
    return listen(this.#core.applicationListeners, listener);
  }

  login = this.#operation(login);
  logout = this.#operation(logout);
  recoverConnection = this.#operation(recoverConnection);

  listConversations = this.#operation(conversations.listConversations);
  loadConversationById = this.#operation(conversations.loadConversationById);
  openConversation = this.#operation(conversations.openConversation);
  setConversationOptions = this.#operation(conversations.setConversationOptions);
  markConversationRead = this.#operation(conversations.markConversationRead);
  deleteConversation = this.#operation(deletions.deleteConversation);
  deleteMessage = this.#operation(deletions.deleteMessage);
  discardMessages = this.#operation(deletions.discardMessages);

  viewConversation = this.#operation(history.viewConversation);
  forgetGroupHistory = (groupId: string) => history.forgetGroupHistory(this.#core, groupId);
  loadHistory = this.#operation(history.loadHistory);
  loadMessageWindow = this.#operation(history.loadMessageWindow);

  createTextMessage = this.#operation(sending.createTextMessage);
  sendText = this.#operation(sending.sendText);
  createImageMessage = this.#operation(mediaSending.createImageMessage);
  sendImage = this.#operation(mediaSending.sendImage);
  createAttachmentMessage = this.#operation(mediaSending.createAttachmentMessage);
  sendAttachment = this.#operation(mediaSending.sendAttachment);
  editTextMessage = this.#operation(edits.editTextMessage);
  reconcileTextEdit = this.#operation(edits.reconcileTextEdit);
  revokeMessage = this.#operation(sending.revokeMessage);

  listFriends = this.#operation(friends.listFriends);
  lookupFriends = this.#operation(friends.lookupFriends);
  listFriendApplications = this.#operation(friends.listFriendApplications);
  requestFriend = this.#operation(friends.requestFriend);
  respondFriendApplication = this.#operation(friends.respondFriendApplication);
  deleteFriend = this.#operation(friends.deleteFriend);
  addBlockedUser = this.#operation(friends.addBlockedUser);
  removeBlockedUser = this.#operation(friends.removeBlockedUser);

  listJoinedGroups = this.#operation(groups.listJoinedGroups);
  getGroupDetails = this.#operation(groups.getGroupDetails);
  listGroupMembers = this.#operation(groupMembers.listGroupMembers);
  lookupGroupMembers = this.#operation(groupMembers.lookupGroupMembers);
  listGroupApplications = this.#operation(groupAdmission.listGroupApplications);
  getGroupApplication = this.#operation(groupAdmission.getGroupApplication);
  requestJoinGroup = this.#operation(groupAdmission.requestJoinGroup);
  respondGroupApplication = this.#operation(groupAdmission.respondGroupApplication);

  createGroup = this.#operation(groupLifecycle.createGroup);
  findCreatedGroup = this.#operation(groupLifecycle.findCreatedGroup);
  quitGroup = this.#operation(groupLifecycle.quitGroup);
  dismissGroup = this.#operation(groupLifecycle.dismissGroup);
  updateGroupInfo = this.#management("update-info");
  inviteGroupMembers = this.#management("invite");
  removeGroupMember = this.#management("remove-member");
  setGroupMemberMute = this.#management("member-mute");
  setGroupMute = this.#management("group-mute");
  setGroupMemberRole = this.#management("member-role");
  setGroupMemberNickname = this.#management("member-nickname");
  transferGroupOwner = this.#management("transfer-owner");

  #operation<Args extends unknown[], Result>(
    run: (core: AdapterCore, ...args: Args) => Promise<Result>,
  ) {
    // Async, so that a refusal before the first wait is a rejection as well.
    return async (...args: Args): Promise<Result> => run(this.#core, ...args);
  }

  #management<Kind extends GroupManagementRequest["kind"]>(kind: Kind) {
    type Input = Extract<GroupManagementRequest, { kind: Kind }>["input"];
    return async (input: Input): Promise<void> =>
      manageGroup(this.#core, { kind, input } as GroupManagementRequest);
  }
}

function listen<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
