import type { NotificationsDoor } from "../../../platform/notificationsDoor";
import type { PushedMessages } from "../messages/NativeReadNotificationCleanup";
import type { NotificationRelayAuthorization } from "../messages/relayAuthorization";
import type { RemoteNotificationSource } from "../push/remotePushProvider";
import {
  completeNativeRemoteNotificationInitialization,
  createNativeRemoteNotificationBridge,
  type NativeRemoteNotificationBridge,
  type RemoteNotificationBridgeInput,
} from "./remoteNotificationBridge";
import { bindNativeRemoteNotificationSource } from "./remoteNotificationSource";
import { NOT_FOLLOWED, notificationLoginTarget } from "./tapTarget";

export interface RemoteNotificationsInput extends RemoteNotificationBridgeInput {
  readonly authorization: NotificationRelayAuthorization;
  /** Of push services that show notifications by themselves. */
  readonly source: RemoteNotificationSource | undefined;
  /** Taps on what the system shows are followed elsewhere, also without a sign-in. */
  readonly clicksHandledExternally: boolean;
  /** Such a tap still waits. */
  readonly clickPending: boolean;
  readonly taps: Pick<NotificationsDoor, "lastTap" | "clearLastTap">;
  readonly onError: (text: string) => void;
}

/** What a relay pushes to the signed-in account, until it is stopped. */
export interface RemoteNotifications extends Pick<NativeRemoteNotificationBridge, "present"> {
  readonly open: (tap: unknown) => void;
  readonly stop: () => void;
}

/** Only builds with a notification relay have it. They bring its code along. */
export interface RelayNotifications
  extends Pick<RemoteNotificationsInput, "source" | "clicksHandledExternally"> {
  /** Present while a binding is registered. */
  readonly authorization: NotificationRelayAuthorization | undefined;
  readonly connect: (input: RemoteNotificationsInput) => RemoteNotifications;
  readonly pushedMessages: (authorization: NotificationRelayAuthorization) => PushedMessages;
}

export function connectRemoteNotifications(input: RemoteNotificationsInput): RemoteNotifications {
  const { authorization, source, isCurrent, onError } = input;
  const bridge = createNativeRemoteNotificationBridge(input);
  const report = (text: string) => {
    if (isCurrent()) onError(text);
  };
  const unbind =
    source &&
    bindNativeRemoteNotificationSource(source, bridge, isCurrent, () =>
      report("原生通知监听清理未确认，请重新打开应用核对。（MOBILE-RELAY-03）"),
    );
  const follow = async (tap: unknown) => {
    if (input.clicksHandledExternally || !notificationLoginTarget(tap)) return;
    const isOpened = await bridge.open(tap);
    if (!isCurrent()) return;
    // Followed later, it would lead away from what the person does by then.
    await input.taps.clearLastTap().catch(() => undefined);
    if (!isOpened) report(NOT_FOLLOWED);
  };
  const open = (tap: unknown) => void follow(tap);

  const begin = async () => {
    await input.taps
      .lastTap()
      .then(open, () => report("通知点击读取未确认，请重新打开对应聊天。（MOBILE-PUSH-03）"));
    if (input.clickPending) return;
    await completeNativeRemoteNotificationInitialization(
      unbind?.ready,
      bridge,
      authorization,
      isCurrent,
      () => report("原生通知初始化未确认，保留原通知绑定，请稍后重新核对。（MOBILE-RELAY-06）"),
    );
  };
  void begin();

  return {
    present: bridge.present,
    open,
    stop() {
      bridge.remove();
      unbind?.();
    },
  };
}
