import {
  type AccountPreferences,
  CoreError,
  type SessionController,
  type SessionSnapshot,
} from "../../core/index";
import type { MessageReceptionSource } from "../im/state/MessageReceptionSource";
import type { ProductContextValue } from "../ui/page/contracts";

/** All that notifications of messages and requests depend on. */
export interface MessageNotificationsInput {
  readonly session: SessionController;
  readonly snapshot: SessionSnapshot;
  readonly messageReceptions: MessageReceptionSource;
  readonly accountPreferences: AccountPreferences | undefined;
  readonly ownUserId: string;
  /** The requests that the person is looking at. */
  readonly activeApplication:
    | { readonly kind: "friend-requests" }
    | { readonly kind: "group-requests"; readonly groupId: string }
    | undefined;
  readonly activeConversationId: string | undefined;
  readonly suppressedUserIds: ReadonlySet<string>;
  readonly badgeCount: number;
  /** A tapped notification of the relay is still being looked up. */
  readonly remoteClickPending: boolean;
  readonly onConversation: (conversationId: string) => void;
  readonly onFriendRequests: () => void;
  readonly onGroupRequests: (groupId: string) => void;
  readonly onError: (issue: string) => void;
}

/** This build shows no notifications. */
export function useNativeMessageNotifications(_input: MessageNotificationsInput): void {}

const backgroundOnline: ProductContextValue["backgroundOnline"] = {
  available: false,
  enabled: false,
  setEnabled: () =>
    Promise.reject(
      new CoreError("IM_NOT_READY", "请安装包含后台在线功能的新版本。（MOBILE-BG-05）"),
    ),
};

/** This build keeps no connection while it is in the background. */
export function useBackgroundOnline(): ProductContextValue["backgroundOnline"] {
  return backgroundOnline;
}
