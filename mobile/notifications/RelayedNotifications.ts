import type { BrowserApplicationTarget } from "../../core/api/presenceRecords";
import type { DeviceNotification, NotificationTap } from "../../platform/notificationsDoor";
import type {
  MessageNotificationsDevice,
  MessageNotificationsInput,
} from "./MessageNotificationsInput";
import type {
  NativeMessageNotificationLifecycle,
  PresentationDecision,
} from "./messages/NativeMessageNotificationLifecycle";
import type { PushedMessages } from "./messages/NativeReadNotificationCleanup";
import type { NotificationRelayAuthorization } from "./messages/relayAuthorization";
import type { RemoteNotifications } from "./relay/RemoteNotifications";

const DENIED: PresentationDecision = { allowed: false, sound: false };

/** What a relay pushes to the signed-in account. Without a relay nothing is shown and no tap leads anywhere. */
export class RelayedNotifications {
  readonly #taps: MessageNotificationsDevice["notifications"];
  readonly #lifecycle: NativeMessageNotificationLifecycle;
  readonly #input: () => MessageNotificationsInput | undefined;
  #remote: RemoteNotifications | undefined;

  constructor(
    { notifications }: MessageNotificationsDevice,
    lifecycle: NativeMessageNotificationLifecycle,
    input: () => MessageNotificationsInput | undefined,
  ) {
    this.#taps = notifications;
    this.#lifecycle = lifecycle;
    this.#input = input;
  }

  /** Takes part in what is pushed, for one owner of the notifications; gives the function that ends it. */
  connect(ownerId: string): (() => void) | undefined {
    const input = this.#input();
    const authorization = this.#authorization;
    if (!input?.relay || !authorization) return undefined;
    const { session } = input;
    const { connect, source, clicksHandledExternally } = input.relay;
    const isCurrent = () =>
      this.#lifecycle.ownerId === ownerId &&
      this.#input()?.session === session &&
      this.#authorization === authorization;
    const remote = connect({
      authorization,
      source,
      clicksHandledExternally,
      clickPending: input.remoteClickPending === true,
      receiver: this.#lifecycle.captureRemoteReceiver(),
      application: {
        present: () => this.#presentRequest(),
        open: (target) => isCurrent() && this.#openRequests(target),
      },
      isCurrent,
      taps: this.#taps,
      onError: (text) => this.#input()?.onError(text),
    });
    this.#remote = remote;
    return () => {
      this.#remote = undefined;
      remote.stop();
    };
  }

  present(notification: DeviceNotification): PresentationDecision | Promise<PresentationDecision> {
    return this.#remote?.present(notification) ?? DENIED;
  }

  open(tap: NotificationTap): void {
    this.#remote?.open(tap);
  }

  /** Tells what pushed notifications are about. */
  get messages(): PushedMessages | undefined {
    const authorization = this.#authorization;
    return authorization && this.#input()?.relay?.pushedMessages(authorization);
  }

  /** Of the present sign-in. */
  get #authorization(): NotificationRelayAuthorization | undefined {
    const { relay, session } = this.#input() ?? {};
    const authorization = relay?.authorization;
    if (!authorization || !session) return undefined;
    const { scope, generation } = session.snapshot;
    const isHere =
      authorization.scopeKey === scope?.scopeKey && authorization.generation === generation;
    return isHere ? authorization : undefined;
  }

  #presentRequest(): PresentationDecision {
    const { enabled = false, sound = false } = this.#input()?.preferences?.notifications ?? {};
    return { allowed: enabled, sound: enabled && sound };
  }

  #openRequests(target: BrowserApplicationTarget): boolean {
    const input = this.#input();
    const isEnabled = input?.preferences?.notifications.enabled === true;
    if (!isEnabled || input.session.snapshot.phase !== "ready") return false;
    if (target.kind === "group-requests") input.onGroupRequests(target.groupId);
    else input.onFriendRequests();
    return true;
  }
}
