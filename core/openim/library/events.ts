import type {
  OpenImConversation,
  OpenImFriend,
  OpenImFriendApplication,
  OpenImGroup,
  OpenImGroupApplication,
  OpenImGroupMember,
  OpenImMessage,
  OpenImMessageDeletion,
  OpenImReadReceipt,
  OpenImRevocation,
} from "./records";

/** Every event of the messaging library with its payload, which is the handler's first argument. */
export interface OpenImEventPayloads {
  OnConnecting: undefined;
  OnConnectSuccess: undefined;
  OnConnectFailed: undefined;
  /** The service wants no connection, for a reason that the library doesn't know. It makes no other. */
  OnConnectRefused: undefined;
  OnSyncServerStart: undefined;
  OnSyncServerFinish: undefined;
  OnSyncServerFailed: undefined;
  OnUserTokenExpired: undefined;
  OnUserTokenInvalid: undefined;
  OnKickedOffline: undefined;
  OnRecvCustomBusinessMessage: undefined;
  OnRecvNewMessage: OpenImMessage;
  OnRecvOfflineNewMessage: OpenImMessage;
  OnRecvNewMessages: OpenImMessage[];
  OnRecvOfflineNewMessages: OpenImMessage[];
  OnRecvC2CReadReceipt: OpenImReadReceipt[];
  OnNewRecvMessageRevoked: OpenImRevocation;
  OnMsgDeleted: OpenImMessageDeletion;
  OnConversationChanged: OpenImConversation[];
  OnNewConversation: OpenImConversation[];
  OnFriendApplicationAdded: OpenImFriendApplication;
  OnFriendApplicationAccepted: OpenImFriendApplication;
  OnFriendApplicationRejected: OpenImFriendApplication;
  OnFriendApplicationDeleted: OpenImFriendApplication;
  OnFriendAdded: OpenImFriend;
  OnFriendDeleted: OpenImFriend;
  OnFriendInfoChanged: OpenImFriend;
  OnBlackAdded: OpenImFriend;
  OnBlackDeleted: OpenImFriend;
  OnJoinedGroupAdded: OpenImGroup;
  OnJoinedGroupDeleted: OpenImGroup;
  OnGroupDismissed: OpenImGroup;
  OnGroupInfoChanged: OpenImGroup;
  OnGroupMemberAdded: OpenImGroupMember;
  OnGroupMemberDeleted: OpenImGroupMember;
  OnGroupMemberInfoChanged: OpenImGroupMember;
  OnGroupApplicationAdded: OpenImGroupApplication;
  OnGroupApplicationDeleted: OpenImGroupApplication;
  OnGroupApplicationAccepted: OpenImGroupApplication;
  OnGroupApplicationRejected: OpenImGroupApplication;
}

export type OpenImEventName = keyof OpenImEventPayloads;

export type OpenImEventHandler<Name extends OpenImEventName = OpenImEventName> = (
  payload: OpenImEventPayloads[Name],
) => void;

/** One event on its way from the service to the library. */
export type OpenImEvent = {
  [Name in OpenImEventName]: { name: Name; payload: OpenImEventPayloads[Name] };
}[OpenImEventName];
