/** Records as the messaging library hands them over. All times are milliseconds. */

export type OpenImSessionType = number;

export interface OpenImTextElem {
  content: string;
}

export interface OpenImAtUserInfo {
  atUserID: string;
  groupNickname: string;
}

export interface OpenImAtTextElem {
  text: string;
  atUserList: string[];
  atUsersInfo?: OpenImAtUserInfo[] | null;
  quoteMessage?: OpenImMessage | null;
}

export interface OpenImQuoteElem {
  text: string;
  quoteMessage: OpenImMessage;
}

export interface OpenImCustomElem {
  data: string;
  extension: string;
  description: string;
}

export interface OpenImNotificationElem {
  /** JSON text. */
  detail: string;
}

export interface OpenImMessage {
  clientMsgID: string;
  /** Empty until the service has the message. */
  serverMsgID: string;
  sendID: string;
  recvID: string;
  groupID: string;
  sessionType: OpenImSessionType;
  senderNickname: string;
  senderFaceUrl?: string;
  /** Never before that of the message before it. */
  sendTime: number;
  /** When the service got it, if its clock had been ahead before: people see this time. */
  arrivalTime?: number;
  createTime: number;
  /** Place in the conversation, from 1; 0 while unknown. */
  seq: number;
  /** 1 sending, 2 sent, 3 failed. */
  status: number;
  isRead: boolean;
  contentType: number;
  textElem?: OpenImTextElem;
  atTextElem?: OpenImAtTextElem;
  quoteElem?: OpenImQuoteElem;
  customElem?: OpenImCustomElem;
  notificationElem?: OpenImNotificationElem;
  content?: string;
  attachedInfo?: string;
  ex?: string;
}

export interface OpenImConversation {
  conversationID: string;
  conversationType: OpenImSessionType;
  userID: string;
  groupID: string;
  showName: string;
  faceURL?: string;
  unreadCount: number;
  isPinned: boolean;
  isNotInGroup: boolean;
  /** 0 normal, 1 not received, 2 without notification. */
  recvMsgOpt: number;
  /** JSON text of an `OpenImMessage`, or "" when the chat shows none; missing where the answer had no room for it. */
  latestMsg?: string;
  latestMsgSendTime?: number;
}

export interface OpenImFriend {
  ownerUserID: string;
  userID: string;
  nickname: string;
  faceURL: string;
  remark: string;
  createTime?: number;
}

export interface OpenImFriendApplication {
  fromUserID: string;
  fromNickname: string;
  fromFaceURL: string;
  toUserID: string;
  toNickname: string;
  toFaceURL: string;
  /** 0 pending, 1 accepted, -1 rejected. */
  handleResult: number;
  createTime: number;
  reqMsg: string;
  handlerUserID?: string;
  handleMsg?: string;
  handleTime?: number;
}

export interface OpenImGroup {
  groupID: string;
  groupName: string;
  notification: string;
  introduction?: string;
  ownerUserID: string;
  creatorUserID?: string;
  memberCount: number;
  createTime: number;
  groupType: number;
  /** 0 active, 1 banned, 2 dismissed, 3 muted. */
  status: number;
  ex: string;
  faceURL: string;
  /** 2 lets people join directly. */
  needVerification: number;
  applyMemberFriend: number;
  lookMemberInfo: number;
}

export interface OpenImGroupMember {
  groupID: string;
  userID: string;
  nickname: string;
  faceURL: string;
  /** 20 member, 60 admin, 100 owner. */
  roleLevel: number;
  joinTime: number;
  /** 0 when the member is not muted. */
  muteEndTime: number;
}

export interface OpenImGroupApplication {
  groupID: string;
  groupName: string;
  userID: string;
  nickname: string;
  userFaceURL: string;
  reqMsg: string;
  reqTime: number;
  /** 0 pending, 1 accepted, -1 rejected. */
  handleResult: number;
  /** JSON text of the envelope that the service wraps around the applicant's text. */
  ex: string;
  inviterUserID: string;
  handledMsg: string;
  handleUserID: string;
  handledTime: number;
}

export interface OpenImReadReceipt {
  /** Who has read. */
  userID: string;
  msgIDList: string[];
  sessionType: OpenImSessionType;
  readTime: number;
}

export interface OpenImRevocation {
  clientMsgID: string;
  sourceMessageSendID: string;
  sourceMessageSendTime: number;
  seq: number;
  sessionType: OpenImSessionType;
  revokerID: string;
  revokeTime: number;
}

export interface OpenImMessageDeletion {
  clientMsgID: string;
  sendID: string;
  recvID?: string;
  groupID?: string;
  sessionType: OpenImSessionType;
  seq?: number;
  conversationID?: string;
}
