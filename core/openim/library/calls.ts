import type {
  OpenImAtUserInfo,
  OpenImConversation,
  OpenImCustomElem,
  OpenImFriend,
  OpenImFriendApplication,
  OpenImGroup,
  OpenImGroupApplication,
  OpenImGroupMember,
  OpenImMessage,
} from "./records";

/** A call may fail by rejection, or resolve with a record whose `errCode` is not 0. */
export type OpenImOutcome = { errCode: number; errMsg?: string } | null | undefined;

export interface OpenImPage {
  offset: number;
  count: number;
}

export interface OpenImSource {
  sourceID: string;
  sessionType: number;
}

export interface OpenImSendRequest {
  /** The peer of a direct chat, else "". */
  recvID: string;
  groupID: string;
  message: OpenImMessage;
  /** Only on the device: the message is kept at once, and goes out when this has resolved. */
  permission?: Promise<unknown> | undefined;
  offlinePushInfo?: {
    title: string;
    desc: string;
    ex: string;
    iOSPushSound: string;
    iOSBadgeCount: boolean;
  };
}

export interface OpenImFindResult {
  totalCount: number;
  findResultItems:
    | { conversationID: string; messageCount: number; messageList: OpenImMessage[] | null }[]
    | null;
}

export interface OpenImHistoryPage {
  errCode: number;
  errMsg?: string;
  /** Oldest first. */
  messageList: OpenImMessage[];
  isEnd: boolean;
  /** When the start message was sent; absent on the newest page. */
  startTime?: number;
}

/** Calls that need nothing but the service: argument and result of each. */
export interface OpenImServiceCalls {
  getConversationListSplit(page: OpenImPage): OpenImConversation[];
  getMultipleConversation(conversationIDs: string[]): OpenImConversation[];
  getOneConversation(source: OpenImSource): OpenImConversation;
  getConversationIDBySessionType(source: OpenImSource): string;
  setConversation(options: {
    conversationID: string;
    isPinned?: boolean;
    recvMsgOpt?: number;
  }): OpenImOutcome;
  markConversationMessageAsRead(conversationID: string): OpenImOutcome;

  findMessageList(
    lookups: { conversationID: string; clientMsgIDList: string[] }[],
  ): OpenImFindResult;
  getAdvancedHistoryMessageList(request: {
    conversationID: string;
    /** "" asks for the newest page. */
    startClientMsgID: string;
    count: number;
    viewType: number;
  }): OpenImHistoryPage;
  sendMessage(request: OpenImSendRequest): OpenImMessage;
  sendMessageNotOss(request: {
    recvID: string;
    groupID: string;
    message: OpenImMessage;
    isOnlineOnly: boolean;
  }): OpenImOutcome;
  revokeMessage(message: { conversationID: string; clientMsgID: string }): OpenImOutcome;

  getFriendListPage(page: OpenImPage & { filterBlack: boolean }): OpenImFriend[];
  getSpecifiedFriendsInfo(request: {
    userIDList: string[];
    filterBlack: boolean;
  }): OpenImFriend[] | null;
  getFriendApplicationListAsRecipient(
    page: OpenImPage & { handleResults: number[] },
  ): OpenImFriendApplication[];
  getFriendApplicationListAsApplicant(page: OpenImPage): OpenImFriendApplication[];
  addFriend(request: { toUserID: string; reqMsg: string }): OpenImOutcome;
  acceptFriendApplication(answer: { toUserID: string; handleMsg: string }): OpenImOutcome;
  refuseFriendApplication(answer: { toUserID: string; handleMsg: string }): OpenImOutcome;
  deleteFriend(userID: string): OpenImOutcome;
  addBlack(request: { toUserID: string; ex: string }): OpenImOutcome;
  removeBlack(userID: string): OpenImOutcome;

  getSpecifiedGroupsInfo(groupIDs: string[]): OpenImGroup[] | null;
  getJoinedGroupListPage(page: OpenImPage): OpenImGroup[] | null;
  isJoinGroup(groupID: string): boolean;
  getSpecifiedGroupMembersInfo(request: {
    groupID: string;
    userIDList: string[];
  }): OpenImGroupMember[] | null;
  getUsersInGroup(request: { groupID: string; userIDList: string[] }): string[] | null;
  getGroupMemberList(
    request: OpenImPage & { groupID: string; filter: number },
  ): OpenImGroupMember[];
  searchGroupMembers(
    request: OpenImPage & {
      groupID: string;
      keywordList: string[];
      isSearchUserID: boolean;
      isSearchMemberNickname: boolean;
    },
  ): OpenImGroupMember[];
  getGroupApplicationListAsRecipient(
    request: OpenImPage & { groupIDs: string[]; handleResults: number[] },
  ): OpenImGroupApplication[];
  getGroupApplicationListAsApplicant(
    request: OpenImPage & { groupIDs: string[]; handleResults: number[] },
  ): OpenImGroupApplication[];
  joinGroup(request: {
    groupID: string;
    reqMsg: string;
    joinSource: number;
    ex: string;
  }): OpenImOutcome;
  acceptGroupApplication(answer: {
    groupID: string;
    fromUserID: string;
    handleMsg: string;
  }): OpenImOutcome;
  refuseGroupApplication(answer: {
    groupID: string;
    fromUserID: string;
    handleMsg: string;
  }): OpenImOutcome;
  createGroup(request: {
    memberUserIDs: string[];
    groupInfo: { groupID: string; groupName: string; groupType: number; ex: string };
  }): OpenImGroup;
  setGroupInfo(change: {
    groupID: string;
    groupName?: string;
    notification?: string;
    faceURL?: string;
    needVerification?: number;
    applyMemberFriend?: number;
    lookMemberInfo?: number;
  }): OpenImOutcome;
  inviteUserToGroup(request: {
    groupID: string;
    userIDList: string[];
    reason: string;
  }): OpenImOutcome;
  kickGroupMember(request: {
    groupID: string;
    userIDList: string[];
    reason: string;
  }): OpenImOutcome;
  changeGroupMemberMute(request: {
    groupID: string;
    userID: string;
    /** 0 lifts the mute. */
    mutedSeconds: number;
  }): OpenImOutcome;
  changeGroupMute(request: { groupID: string; isMute: boolean }): OpenImOutcome;
  setGroupMemberInfo(change: {
    groupID: string;
    userID: string;
    roleLevel?: number;
    nickname?: string;
  }): OpenImOutcome;
  transferGroupOwner(request: { groupID: string; newOwnerUserID: string }): OpenImOutcome;
  quitGroup(groupID: string): OpenImOutcome;
  dismissGroup(groupID: string): OpenImOutcome;
}

/** Calls that the library answers on the device. */
export interface OpenImLocalCalls {
  initSDK(config: {
    apiAddr: string;
    wsAddr: string;
    dataDir: string;
    logFilePath: string;
    logLevel: number;
    isLogStandardOutput: boolean;
  }): boolean;
  /** Resolves when the token is accepted; connection and sync follow as events. */
  login(credentials: { userID: string; token: string }): OpenImOutcome;
  logout(): OpenImOutcome;
  unInitSDK(): OpenImOutcome;
  getLoginStatus(): number;
  /** Looks at the connection now; what it finds follows as events. `isAway`: the device has no network. */
  networkStatusChanged(isAway?: boolean): OpenImOutcome;
  /**
   * In the background a phone sleeps whenever it can: from the next look on its connection wakes it as seldom as
   * possible.
   */
  setAppBackgroundStatus(isInBackground: boolean): OpenImOutcome;

  /**
   * Forgets own messages that the service never confirmed: they are shown and sent no more. Without ids, all
   * those of the conversation.
   */
  discardMessages(messages: { conversationID: string; clientMsgIDList?: string[] }): OpenImOutcome;

  createTextMessage(text: string): OpenImMessage;
  createQuoteMessage(request: { text: string; message: OpenImMessage }): OpenImMessage;
  createTextAtMessage(request: {
    text: string;
    atUserIDList: string[];
    atUsersInfo: OpenImAtUserInfo[];
    message?: OpenImMessage;
  }): OpenImMessage;
  createCustomMessage(element: OpenImCustomElem): OpenImMessage;
}
