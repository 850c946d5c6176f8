import type { OpenImServiceCalls } from "./calls";
import type { OpenImEvent } from "./events";

/** What the messaging library and its service say to each other over one connection. */

export interface OpenImRemoteCalls extends OpenImServiceCalls {
  searchConversation(query: string): { conversationID: string }[];
}

export type OpenImRemoteCallName = keyof OpenImRemoteCalls;

export type OpenImClientFrame =
  /** `position` is where the last connection ended; the service sends what came after it. */
  | { type: "login"; userID: string; token: string; position?: number }
  /** The same `id` again asks for the same change once more: it is applied once. */
  | {
      type: "call";
      id: string;
      name: OpenImRemoteCallName;
      argument: unknown;
      operationID: string;
      /** How far the device had been told when it asked. */
      position?: number | undefined;
    }
  /** `rests`: the device sleeps, and the service wakes it no more often than the connection needs. */
  | { type: "ping"; rests?: boolean };

export type OpenImServerFrame =
  /** `now`: the service's time. */
  | { type: "accepted"; now?: number }
  | { type: "refused"; reason: "expired" | "invalid" | "kicked" }
  /**
   * Events of one change arrive together, so that a lost connection never splits them. During a
   * sync only the last frame has a position: one that breaks off starts from the old one again.
   */
  | { type: "events"; events: OpenImEvent[]; position?: number }
  | { type: "result"; id: string; value?: unknown }
  | { type: "failure"; id: string; code: number; message: string }
  | { type: "pong"; now?: number };

export interface OpenImConnectionHandlers {
  onOpen(): void;
  onFrame(frame: OpenImServerFrame): void;
  onClose(): void;
}

export interface OpenImConnection {
  send(frame: OpenImClientFrame): void;
  close(): void;
}

/** How the library reaches the service: a socket in the app, a direct call in tests. */
export interface OpenImTransport {
  connect(address: string, handlers: OpenImConnectionHandlers): OpenImConnection;
}

/** Calls that change something: the library keeps them until the service has answered. */
export const OPENIM_CHANGE_NAMES = [
  "getOneConversation",
  "setConversation",
  "markConversationMessageAsRead",
  "sendMessage",
  "sendMessageNotOss",
  "revokeMessage",
  "addFriend",
  "acceptFriendApplication",
  "refuseFriendApplication",
  "deleteFriend",
  "addBlack",
  "removeBlack",
  "joinGroup",
  "acceptGroupApplication",
  "refuseGroupApplication",
  "createGroup",
  "setGroupInfo",
  "inviteUserToGroup",
  "kickGroupMember",
  "changeGroupMemberMute",
  "changeGroupMute",
  "setGroupMemberInfo",
  "transferGroupOwner",
  "quitGroup",
  "dismissGroup",
] as const satisfies readonly OpenImRemoteCallName[];

export const OPENIM_CHANGES: ReadonlySet<OpenImRemoteCallName> = new Set(OPENIM_CHANGE_NAMES);
