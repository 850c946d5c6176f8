import type { SessionController } from "../../core/session/SessionController";
import type { AppStateDoor, OpenWindowsDoor } from "../../platform/doors";
import type { NotificationsDoor } from "../../platform/notificationsDoor";
import type {
  ApplicationReceipt,
  MessageReceptionSource,
} from "../im/state/MessageReceptionSource";
import type { NotificationChat } from "../ui/page/contracts";
import type { SystemNotificationPort } from "./messages/clearNotifications";
import type { NativeMessageNotificationPort } from "./messages/messageNotificationPort";
import type { NativeNotificationContext } from "./messages/notificationContext";
import type { RelayNotifications } from "./relay/RemoteNotifications";

/** All that notifications of messages and requests depend on, as the signed-in app has drawn it last. */
export interface MessageNotificationsInput extends NativeNotificationContext {
  readonly session: SessionController;
  readonly messageReceptions: MessageReceptionSource;
  /** The requests that the person is looking at. */
  readonly activeApplication: ApplicationReceipt["target"] | undefined;
  /** Unread messages and waiting friend requests. */
  readonly badgeCount?: number | undefined;
  readonly relay?: RelayNotifications | undefined;
  /** A tap on a pushed notification waits for the sign-in. */
  readonly remoteClickPending?: boolean;
  /** A tapped notification is about a chat that the session has not loaded. */
  readonly onUnlistedChat: (chat: NotificationChat) => void;
  readonly onFriendRequests: () => void;
  readonly onGroupRequests: (groupId: string) => void;
}

export interface MessageNotificationsDevice
  extends Pick<NativeMessageNotificationPort, "now" | "beginWork" | "permission"> {
  readonly notifications: Pick<
    NotificationsDoor,
    "schedule" | "setBadge" | "setPresenter" | "onTap" | "lastTap" | "clearLastTap"
  >;
  readonly system: SystemNotificationPort;
  readonly openWindows: OpenWindowsDoor;
  readonly appState: AppStateDoor;
  /** The person's languages, the preferred one first. */
  readonly locales: () => readonly string[];
  /** Makes the channel and gives its id. */
  readonly ensureChannel: (sound: boolean) => Promise<string>;
}
