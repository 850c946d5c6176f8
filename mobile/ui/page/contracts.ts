import type { SharedValue } from "react-native-reanimated";
import type { AccountPreferences } from "../../../core/api/accountRecords";
import type { ApiClient, SessionRevocationCapture } from "../../../core/api/contract";
import type { BrowserApplicationTarget } from "../../../core/api/presenceRecords";
import type { SafetyTarget } from "../../../core/api/safetyRecords";
import type { Appearance } from "../../../core/kernel/appearance";
import type { InstanceDescriptor } from "../../../core/kernel/instance";
import type { User } from "../../../core/kernel/signInRecords";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../../core/messages/recipient";
import type { SessionController } from "../../../core/session/SessionController";
import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import type { Contact, PeerRelationship } from "../../../core/social/contacts/contacts";
import type { CreateGroupInput } from "../../../core/social/createGroupInput";
import type { GroupSummary } from "../../../core/social/groupRecords";
import type { MessageReceptionSource } from "../../im/state/MessageReceptionSource";
import type { NotificationRelay } from "./notificationRelay";

/** What the rooms of the app hand to each other. Types only: anyone may import this file. */

/** Replaced whole, never edited; only signing in stores `revocation` into the current record. */
export type SelectedServer = {
  api: ApiClient;
  instance: InstanceDescriptor;
  session: SessionController;
  revocation?: SessionRevocationCapture;
};

export type SessionFailure = {
  cause: unknown;
  registrationHint?: { requestId: string; message: string };
};

export type Tab = "chats" | "contacts" | "settings";

export type AssetCategory = "media" | "files" | "links" | "groups";

export type FriendRequestDraft = { userId: string; message: string; sent: boolean };

export type ProductRoute =
  | { kind: "root" }
  | { kind: "account" }
  | {
      kind: "chat";
      conversation: ConversationSummary;
      focusMessageId?: string;
      /** Set by the navigation itself, so that asking for the same message twice moves twice. */
      focusToken?: number;
    }
  | { kind: "chat-search"; conversation: ConversationSummary }
  | { kind: "conversation-assets"; conversation: ConversationSummary; category: AssetCategory }
  | {
      kind: "message-edit";
      conversation: ConversationSummary;
      message: Extract<ChatMessage, { kind: "text" }>;
    }
  | { kind: "new-chat" }
  | {
      kind: "add-contact";
      draft?: FriendRequestDraft;
      username?: string;
      expectedUserId?: string;
    }
  | {
      kind: "contact-match";
      user: User;
      relationship: PeerRelationship;
      draft: FriendRequestDraft;
    }
  | { kind: "my-qr" }
  | { kind: "scan-qr" }
  | { kind: "requests" }
  | { kind: "contact"; contact: ContactRouteTarget; groupId?: string }
  | { kind: "contact-share"; contact: ContactRouteTarget }
  | { kind: "blocked" }
  | { kind: "groups" }
  | { kind: "group"; groupId: string }
  | { kind: "members"; groupId: string }
  | { kind: "group-management"; groupId: string }
  | { kind: "group-avatar"; groupId: string }
  | { kind: "group-edit"; groupId: string }
  | { kind: "group-share"; groupId: string }
  | { kind: "public-groups" }
  | { kind: "group-member"; groupId: string; userId: string }
  | { kind: "join-group" }
  | { kind: "group-match"; groupId: string }
  | { kind: "group-applications"; direction: "incoming" | "outgoing"; groupId?: string }
  | { kind: "group-application"; groupId: string; applicantUserId: string }
  | { kind: "group-join-rule"; groupId: string }
  | { kind: "create-group" }
  | { kind: "server" }
  | { kind: "profile" }
  | { kind: "notifications" }
  | { kind: "background-help" }
  | { kind: "privacy" }
  | { kind: "safety" }
  | { kind: "delete-account" }
  | { kind: "report"; target: SafetyTarget }
  | { kind: "password" }
  | { kind: "devices" }
  | { kind: "language" }
  | { kind: "chat-folders" }
  | { kind: "chat-folder-edit"; folderId: string }
  | { kind: "chat-folder-members"; folderId: string; creating: boolean }
  | {
      kind: "private-note";
      target: ImRecipient;
      originalTitle: string;
      legacyRemark?: string;
    }
  | { kind: "appearance" };

/** A whole contact, or as little of one as a page needs to begin with. */
export type ContactRouteTarget = Pick<Contact, "userId" | "displayName"> &
  Partial<Contact> & {
    /** The name is what somebody wrote on a contact card. */
    readonly isFromCard?: boolean;
  };

export type PageEntry = { key: number; route: ProductRoute };

/** Compared by identity: the page container hands back the very motion it was given. */
export type PageMotion = { kind: "enter" | "exit"; entry: PageEntry; underlayKey: number };

export type NavigationState = {
  tab: Tab;
  visitedTabs: readonly Tab[];
  /** The key of the next new page. */
  sequence: number;
  direction: 1 | -1;
  stacks: Readonly<Record<Tab, readonly PageEntry[]>>;
  motion?: PageMotion | undefined;
};

export type NavigationAction =
  | { type: "tab"; tab: Tab }
  | { type: "push"; route: ProductRoute }
  | { type: "replace"; route: ProductRoute }
  | { type: "back"; pageKey?: number }
  | { type: "open-chat"; conversation: ConversationSummary; focusMessageId?: string }
  | { type: "close-user-chat"; userId: string }
  | { type: "left-group"; groupId: string }
  | { type: "open-incoming-requests"; groupId?: string }
  | { type: "folder-created"; pageKey: number }
  /** Opens the new group's profile over its chat, in place of the page that created it. */
  | { type: "group-created"; pageKey: number; conversation: ConversationSummary }
  | { type: "friend-request-draft"; pageKey: number; draft: FriendRequestDraft }
  | { type: "conversation-assets-category"; conversationId: string; category: AssetCategory }
  | { type: "finish-motion"; motion: PageMotion };

/** What the root hands to the signed-in app. */
export type ProductAppProps = {
  api: ApiClient;
  instance: InstanceDescriptor;
  session: SessionController;
  messageReceptions: MessageReceptionSource;
  /** Always has a scope. */
  snapshot: SessionSnapshot;
  user: User;
  preferences: Appearance;
  savePreferences: (appearance: Appearance) => Promise<void>;
  sessionError: string;
  sessionFailure?: SessionFailure | undefined;
  sessionNotice: string;
  /** Present only while the failed chat connection may be tried again. */
  retryFailedChat?: (() => Promise<void>) | undefined;
  updateRemotePushEnabled: (enabled: boolean | undefined) => void;
  didSignInInteractively: boolean;
  /** What a notification that was tapped before the sign-in leads to. */
  notificationChat?: NotificationChat | undefined;
  remoteClickPending: boolean;
  notificationRelay?: NotificationRelay | undefined;
  /** Keeping the sign-in on this device, so that messages arrive in the background. */
  backgroundLogin?:
    | { enabled: boolean; setEnabled: (enabled: boolean) => Promise<void> }
    | undefined;
  updateUser: (user: User) => void;
  logout: () => Promise<void>;
};

/** Where a tapped notification leads, found out for one sign-in: to a chat or to requests. */
export interface NotificationChat {
  /** Names the tap. */
  readonly key: string;
  readonly scopeKey: string;
  readonly generation: number;
  readonly conversationId?: string;
  readonly inbox?: BrowserApplicationTarget;
  /** The notification came from this device, not from a relay. */
  readonly local: boolean;
}

export type GroupCreationReceipt = {
  generation: number;
  input: CreateGroupInput;
  created?: GroupSummary;
};

/** The service that keeps the connection while the app is not in front. */
export interface BackgroundOnline {
  /** This build has it; no browser does. */
  readonly available: boolean;
  /** It runs for this sign-in. */
  readonly enabled: boolean;
  /** Rejects with a text for the person. */
  readonly setEnabled: (enabled: boolean, signal?: AbortSignal) => Promise<void>;
}

/** What every signed-in page can see and do; one value per drawn page. */
export type ProductContextValue = ProductAppProps & {
  backgroundOnline: BackgroundOnline;
  wallpaperDimmingPreview: SharedValue<number>;
  settingsIssue: string;
  accountPreferences?: AccountPreferences | undefined;
  updateAccountPreferences: (preferences: AccountPreferences) => void;
  /** Reads them from the server again, whatever becomes of the page that asks. */
  reloadAccountPreferences: () => void;
  creationReceipt?: GroupCreationReceipt | undefined;
  setCreationReceipt: (
    next:
      | GroupCreationReceipt
      | undefined
      | ((previous: GroupCreationReceipt | undefined) => GroupCreationReceipt | undefined),
  ) => void;
  pendingFriendRequests: number;
  deletedFriends: ReadonlySet<string>;
  dismissedFriendRequests: ReadonlySet<string>;
  markDeletedFriend: (userId: string) => void;
  unmarkDeletedFriend: (userId: string) => void;
  reconcileLoadedFriends: (friends: readonly { userId: string }[]) => void;
  dismissFriendRequest: (key: string) => void;
  closeUserChat: (userId: string) => void;
  returnAfterGroupExit: (groupId: string) => void;
  /** The session is ready for operations. */
  ready: boolean;
  /** This page is the top page of the front tab. */
  active: boolean;
  /** The same at this moment: a page that leaves is not drawn any more. */
  isOnTop: () => boolean;
  push: (route: ProductRoute, mode?: "push" | "replace") => void;
  prepareChat: (conversationId: string) => Promise<void>;
  back: () => void;
  clearChatMemory: (conversationId: string) => void;
  openChat: (conversation: ConversationSummary, focusMessageId?: string) => void;
};

/** The few things the parts of a chat follow, so that they are not redrawn for every message. */
export type ChatPageValue = Pick<
  ProductContextValue,
  | "api"
  | "session"
  | "user"
  | "instance"
  | "active"
  | "isOnTop"
  | "ready"
  | "preferences"
  | "wallpaperDimmingPreview"
  | "deletedFriends"
  | "push"
  | "back"
  | "openChat"
> & {
  snapshot: Pick<
    SessionSnapshot,
    | "scope"
    | "generation"
    | "phase"
    | "backgroundReadError"
    | "contactsRevision"
    | "groupsRevision"
    | "recoveryRevision"
    | "messageDeletionRevision"
  >;
};
