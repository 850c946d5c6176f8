/** Numbers that the messaging service and its client library share. */

export const SessionType = { Single: 1, Group: 3, Notification: 4 } as const;

export const MessageType = {
  TextMessage: 101,
  AtTextMessage: 106,
  CustomMessage: 110,
  QuoteMessage: 114,
  FriendAdded: 1201,
  GroupCreated: 1501,
  GroupInfoSet: 1502,
  MemberQuit: 1504,
  GroupOwnerTransferred: 1507,
  MemberKicked: 1508,
  MemberInvited: 1509,
  MemberEnter: 1510,
  GroupDismissed: 1511,
  GroupMemberMuted: 1512,
  GroupMemberCancelMuted: 1513,
  GroupMuted: 1514,
  GroupCancelMuted: 1515,
  GroupAnnouncementUpdated: 1519,
  GroupNameUpdated: 1520,
  RevokeMessage: 2101,
} as const;

/** `Deleted` is seen only in rows that the service returns, never in the library's records. */
export const MessageStatus = { Sending: 1, Succeed: 2, Failed: 3, Deleted: 4 } as const;

export const MessageReceiveOptType = { Normal: 0, NotReceive: 1, NotNotify: 2 } as const;

export const GroupMemberRole = { Normal: 20, Admin: 60, Owner: 100 } as const;

export const GroupMemberFilter = { All: 0, AdminAndOwner: 5 } as const;

export const GroupStatus = { Normal: 0, Banned: 1, Dismissed: 2, Muted: 3 } as const;

export const GroupType = { Group: 2 } as const;

export const GroupVerification = { ApplyNeedInviteNot: 0, AllNeed: 1, AllNot: 2 } as const;

export const GroupJoinSource = { Invitation: 2, Search: 3 } as const;

export const ApplicationHandleResult = { Unprocessed: 0, Agree: 1, Reject: -1 } as const;

export const LoginStatus = { Logout: 1, Logging: 2, Logged: 3 } as const;

export const LogLevel = { Error: 2 } as const;

export const ViewType = { History: 0 } as const;

/** Extension of the online-only message that carries an edit command. */
export const MESSAGE_EDIT_EXTENSION = "velmar.message-edit.v1";

export const OpenImErrorCode = {
  /** The service refused an argument, or an edit of a message. */
  ArgsError: 1001,
  NoPermission: 1002,
  DuplicateKey: 1003,
  RecordNotFound: 1004,
  GroupNotFound: 1201,
  GroupDismissed: 1204,
  NotFriend: 1304,
  TokenExpired: 1501,
  TokenInvalid: 1503,
  /** These three leave it open whether a message was sent. */
  NetworkError: 10000,
  NetworkTimeout: 10001,
  SdkInternal: 10003,
  /** The library itself refuses: nobody is signed in, or a read took too long. */
  NotLoggedIn: 10006,
  ReadTimeout: 10007,
  ContentFiltered: 17001,
  ContentFilterUnavailable: 17002,
  FriendsOnly: 17003,
  PermanentMuteOff: 17004,
  RateLimited: 17005,
} as const;
