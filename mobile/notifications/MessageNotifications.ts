import { selectMutedConversationKey } from "../../core/messages/chats/mutedConversationKey";
import { findSnapshotConversation } from "../../core/messages/chats/snapshotConversations";
import { type InputStep, InputSteps, sameInputs } from "../../lib/InputSteps";
import { jsonKey } from "../../lib/jsonKey";
import type {
  DeviceNotification,
  NotificationRequest,
  NotificationTap,
  Presentation,
} from "../../platform/notificationsDoor";
import { DEFAULT_TAP } from "../../platform/notificationsDoor";
import type {
  MessageNotificationsDevice,
  MessageNotificationsInput,
} from "./MessageNotificationsInput";
import {
  clearAccountNotifications,
  clearMatchingNativeNotifications,
} from "./messages/clearNotifications";
import type { NativeMessageNotificationPort } from "./messages/messageNotificationPort";
import {
  bindNativeNotificationReading,
  nativeNotificationReadingContext,
} from "./messages/messageReceptions";
import {
  CLEANUP_ISSUE,
  NativeMessageNotificationLifecycle,
  type PresentationDecision,
} from "./messages/NativeMessageNotificationLifecycle";
import { NativeNotificationDeletionCleanup } from "./messages/NativeNotificationDeletionCleanup";
import {
  type NativeNotificationOwnerCleanup,
  nativeNotificationOwnerCleanup,
} from "./messages/NativeNotificationOwnerCleanup";
import { NativeReadNotificationCleanup } from "./messages/NativeReadNotificationCleanup";
import { messageNotificationContent } from "./messages/notificationContent";
import {
  type NativeNotificationContext,
  receivedNotificationMessage,
} from "./messages/notificationContext";
import {
  type NativeNotificationTarget,
  parseNativeNotificationTarget,
} from "./messages/notificationTarget";
import {
  hasPresentedAndroidFcmNotification,
  isNativeRemoteNotification,
} from "./messages/relayAuthorization";
import { RelayedNotifications } from "./RelayedNotifications";
import { inboxKey, isRequestNotification, RequestNotifications } from "./RequestNotifications";

const DENIED: PresentationDecision = { allowed: false, sound: false };

let shown = 0;

/**
 * Everything that the signed-in app does with notifications: it shows them, opens what they are about, takes them
 * down and keeps the count. `update` takes the newest state, `stop` ends it.
 */
export class MessageNotifications {
  readonly #device: MessageNotificationsDevice;
  readonly #ownerCleanup: NativeNotificationOwnerCleanup;
  readonly #lifecycle: NativeMessageNotificationLifecycle;
  readonly #requests: RequestNotifications;
  readonly #relayed: RelayedNotifications;
  readonly #readCleanup: NativeReadNotificationCleanup;
  readonly #deletionCleanup = new NativeNotificationDeletionCleanup();
  readonly #steps = new InputSteps();
  #input: MessageNotificationsInput | undefined;
  /** Follows which chats are muted, for one sign-in. */
  #muted = { login: [] as readonly unknown[], keyOf: selectMutedConversationKey() };

  constructor(device: MessageNotificationsDevice) {
    const { now, beginWork, permission, system } = device;
    this.#device = device;
    this.#ownerCleanup = nativeNotificationOwnerCleanup(system);
    this.#lifecycle = new NativeMessageNotificationLifecycle(
      {
        ...{ now, beginWork, permission, schedule: this.#schedule },
        alreadyPresented: async (target, isCurrent) => {
          const inFront = await device.openWindows.said();
          if (inFront.has(jsonKey(target.scopeKey, target.conversationId))) return true;
          const { authorization } = this.#input?.relay ?? {};
          return hasPresentedAndroidFcmNotification({
            target,
            authorization,
            presented: system.presented,
            isCurrent: () => isCurrent() && this.#input?.relay?.authorization === authorization,
          });
        },
      },
      undefined,
      undefined,
      this.#ownerCleanup,
    );
    this.#requests = new RequestNotifications(device, () => this.#input);
    this.#relayed = new RelayedNotifications(device, this.#lifecycle, () => this.#input);
    this.#readCleanup = new NativeReadNotificationCleanup({
      ...system,
      now,
      snapshot: () => this.#input?.session.snapshot,
      userId: () => this.#input?.userId ?? "",
      pushed: () => this.#relayed.messages,
      // The notification stays until the lists change again.
      issue: () => undefined,
    });
  }

  update(input: MessageNotificationsInput): void {
    this.#input = input;
    this.#lifecycle.sync(this.#readingContext(input));
    this.#steps.update(this.#stepsFor(input, this.#lifecycle.ownerId));
  }

  stop(): void {
    this.#input = undefined;
    this.#steps.stop();
    this.#setBadge();
  }

  /** The order counts: what a step ends or begins, later ones rely on. */
  #stepsFor(input: MessageNotificationsInput, ownerId: string): InputStep[] {
    const { session, snapshot, messageReceptions, preferences, badgeCount } = input;
    const { phase, scope, generation, conversations, messages } = snapshot;
    const scopeKey = scope?.scopeKey;
    const login = [session, scopeKey, generation];
    const { authorization, source, clicksHandledExternally } = input.relay ?? {};
    const { enabled, preview } = preferences?.notifications ?? {};
    const mutedKey = this.#mutedKey(login)(conversations);
    const frontPage = this.#frontPage(input);
    return [
      { inputs: [], run: () => this.#attach() },
      { inputs: [scopeKey], run: () => this.#clearForeign(scopeKey) },
      {
        inputs: [frontPage],
        run: () => (frontPage ? this.#device.openWindows.say(frontPage) : undefined),
      },
      {
        inputs: [...login, phase, authorization],
        run: () => () => this.#readCleanup.resetSchedule(),
      },
      {
        inputs: [...login, phase, conversations, messages, authorization],
        run: () => this.#checkRead(phase === "ready"),
      },
      {
        inputs: [
          ...[...login, ownerId, authorization, source],
          ...[clicksHandledExternally, input.remoteClickPending],
        ],
        run: () => this.#relayed.connect(ownerId),
      },
      { inputs: [session], run: () => this.#answerSystem() },
      {
        inputs: [...login, phase, preferences === undefined],
        run: () => this.#openStartingTap(phase === "ready"),
      },
      { inputs: [...login, messageReceptions], run: () => this.#requests.follow() },
      { inputs: [session, messageReceptions], run: () => this.#followReceptions(input) },
      { inputs: [ownerId], run: () => () => this.#retire(ownerId) },
      {
        inputs: [scopeKey, enabled, preview],
        run: () => (preferences ? () => this.#clearOlder(scopeKey) : undefined),
      },
      {
        inputs: [
          ...[messages, conversations, phase, preferences, ownerId],
          ...[input.activeConversationId, input.suppressedUserIds],
        ],
        run: () => void this.#lifecycle.notify(),
      },
      { inputs: [badgeCount, phase, scopeKey, generation], run: () => this.#setBadge() },
      {
        inputs: [mutedKey, scopeKey, generation, snapshot.messageDeletionRevision, ownerId],
        run: () => this.#clearSilenced(ownerId, mutedKey !== "[]"),
      },
    ];
  }

  #attach(): () => void {
    this.#lifecycle.attach();
    const unsubscribe = this.#device.appState.subscribe((active) => {
      if (active) {
        void this.#readCleanup.reconcile();
        this.#retryCleanup();
      } else this.#readCleanup.flushScheduled();
      this.#setBadge();
      if (this.#input) this.update(this.#input);
    });
    return () => {
      unsubscribe();
      this.#lifecycle.detach();
    };
  }

  /** What a closed app has left of the accounts before is not for the eyes of this one. */
  #clearForeign(scopeKey: string | undefined): undefined {
    if (scopeKey === undefined) return;
    const { openWindows, system } = this.#device;
    openWindows
      .said()
      .then((inUse) =>
        clearAccountNotifications(
          system,
          (account) => account !== undefined && account !== scopeKey && !inUse.has(account),
        ),
      )
      .catch(() => this.#input?.onError(CLEANUP_ISSUE));
  }

  /** Made under other settings, it may say too much, whichever start of the app has shown it. */
  #clearOlder(scopeKey = ""): void {
    if (!this.#input?.preferences) return;
    clearMatchingNativeNotifications(
      this.#device.system,
      scopeKey,
      ({ ownerId }) => ownerId !== this.#lifecycle.ownerId,
    ).catch(() => this.#input?.onError(CLEANUP_ISSUE));
  }

  /** What the person looks at: no window tells of what comes there. */
  #frontPage(input: MessageNotificationsInput): string | undefined {
    const { activeConversationId, activeApplication, snapshot } = input;
    const page = activeConversationId ?? (activeApplication && inboxKey(activeApplication));
    const isSeen = page !== undefined && this.#device.appState.isActive();
    return isSeen ? jsonKey(snapshot.scope?.scopeKey ?? null, page) : undefined;
  }

  #checkRead(isReady: boolean): undefined {
    if (!isReady) return;
    if (this.#device.appState.isActive()) this.#readCleanup.onListChange();
    else void this.#readCleanup.reconcile();
  }

  /** Says which notifications are shown while the app runs, and where a tap leads. */
  #answerSystem(): () => void {
    const { notifications } = this.#device;
    notifications.setPresenter((notification) => this.#present(notification));
    const unsubscribe = notifications.onTap((tap) => this.#open(tap));
    return () => {
      unsubscribe();
      notifications.setPresenter(undefined);
    };
  }

  async #present(notification: DeviceNotification): Promise<Presentation> {
    const { allowed, sound } = await this.#decide(notification);
    return { shown: allowed, sound };
  }

  #decide(notification: DeviceNotification): PresentationDecision | Promise<PresentationDecision> {
    const { data } = notification.request.content;
    if (!this.#input) return DENIED;
    if (isNativeRemoteNotification(notification)) return this.#relayed.present(notification);
    return isRequestNotification(data)
      ? this.#requests.present(data)
      : this.#lifecycle.present(data);
  }

  #open(tap: NotificationTap): void {
    if (tap.actionIdentifier !== DEFAULT_TAP) return;
    if (isNativeRemoteNotification(tap.notification)) this.#relayed.open(tap);
    else this.#openOwn(tap.notification.request);
  }

  #openOwn(request: NotificationRequest): void {
    const input = this.#input;
    if (!input) return;
    const { data } = request.content;
    const isOpened = isRequestNotification(data)
      ? this.#requests.open(request)
      : this.#lifecycle.open(data);
    const isSettled = input.session.snapshot.phase === "ready" && input.preferences !== undefined;
    if (!isOpened && !isSettled) return;
    // One that leads nowhere must not open anything much later.
    void this.#forgetTap(request.identifier);
    if (!isOpened) this.#openUnlisted(request, input);
  }

  /** After a start of the app the chats are still on their way: one of them is looked for by itself. */
  #openUnlisted(
    { identifier, content }: NotificationRequest,
    { session, preferences, onUnlistedChat }: MessageNotificationsInput,
  ): void {
    const target = parseNativeNotificationTarget(content.data);
    const { scope, generation, conversations } = session.snapshot;
    if (!target || target.scopeKey !== scope?.scopeKey) return;
    const { scopeKey, conversationId } = target;
    const isListed = findSnapshotConversation(conversations, conversationId) !== undefined;
    if (isListed || !preferences?.notifications.enabled) return;
    onUnlistedChat({ key: identifier, scopeKey, generation, conversationId, local: true });
  }

  async #forgetTap(identifier: string): Promise<void> {
    const { notifications } = this.#device;
    try {
      const last = await notifications.lastTap();
      if (last?.notification.request.identifier === identifier) await notifications.clearLastTap();
    } catch {
      // It would lead to the same page again at worst.
    }
  }

  /** A tap that started the app, or came before the chats were there. */
  #openStartingTap(isReady: boolean): undefined {
    if (!isReady) return;
    this.#device.notifications.lastTap().then(
      (tap) => {
        const isOwn = tap && !isNativeRemoteNotification(tap.notification);
        if (isOwn && tap.actionIdentifier === DEFAULT_TAP) this.#openOwn(tap.notification.request);
      },
      () => this.#input?.onError("通知点击读取未确认，请在通讯录中查看新的朋友。"),
    );
  }

  #followReceptions(input: MessageNotificationsInput): () => void {
    const { session, messageReceptions } = input;
    return bindNativeNotificationReading({
      source: messageReceptions,
      session,
      lifecycle: this.#lifecycle,
      activity: this.#device.appState,
      isCurrent: () =>
        this.#input?.session === session && this.#input.messageReceptions === messageReceptions,
      context: () => this.#input ?? input,
    });
  }

  #retire(ownerId: string): void {
    this.#ownerCleanup.retire(ownerId);
    this.#retryCleanup();
  }

  #retryCleanup(): void {
    this.#lifecycle.retryCleanup().catch(() => this.#input?.onError(CLEANUP_ISSUE));
  }

  #setBadge(): undefined {
    // The count goes with the account.
    const { snapshot, badgeCount = 0 } = this.#input ?? {};
    const isLeaving = snapshot?.phase === "signed-out" || snapshot?.phase === "logging-out";
    const count = isLeaving ? 0 : Math.max(0, Math.floor(badgeCount));
    // Not every device has a place for it.
    this.#device.notifications.setBadge(count).catch(() => undefined);
  }

  /** Takes down what is about muted and cleared chats, and after a deletion what is about messages that are gone. */
  #clearSilenced(ownerId: string, hasSilentChats: boolean): undefined {
    const { scope, generation, messageDeletionRevision = 0 } = this.#input?.snapshot ?? {};
    if (!scope || generation === undefined) return;
    const { scopeKey } = scope;
    const deletion = this.#deletionCleanup.capture(
      ownerId,
      scopeKey,
      generation,
      messageDeletionRevision,
    );
    if (!hasSilentChats && !deletion.deletionChanged) return;

    const current = () => {
      // What is drawn may lack the message that was just told of.
      const { snapshot } = this.#input?.session ?? {};
      const isSame =
        this.#lifecycle.ownerId === ownerId &&
        snapshot?.scope?.scopeKey === scopeKey &&
        snapshot.generation === generation;
      return isSame ? snapshot : undefined;
    };
    const isRemovable = (target: NativeNotificationTarget) => {
      const snapshot = current();
      if (!snapshot) return false;
      const chat = findSnapshotConversation(snapshot.conversations, target.conversationId);
      if (chat?.notificationsMuted) return true;
      // Messages of an earlier start of the app may be there without being loaded.
      const wasLoaded = target.ownerId === ownerId;
      const isLoaded =
        chat?.latestMessage?.clientMsgId === target.clientMsgId ||
        receivedNotificationMessage(snapshot.messages, target) !== undefined;
      // What has come since a chat was cleared is loaded.
      return !isLoaded && (chat?.historyCleared || (deletion.deletionChanged && wasLoaded));
    };
    clearMatchingNativeNotifications(this.#device.system, scopeKey, isRemovable).then(
      () => current() && deletion.confirm(),
      () => current() && this.#input?.onError(CLEANUP_ISSUE),
    );
  }

  #mutedKey(login: readonly unknown[]) {
    if (!sameInputs(this.#muted.login, login)) {
      this.#muted = { login, keyOf: selectMutedConversationKey() };
    }
    return this.#muted.keyOf;
  }

  #readingContext(input: MessageNotificationsInput): NativeNotificationContext {
    const { snapshot } = input.session;
    return nativeNotificationReadingContext({ ...input, snapshot }, this.#device.appState);
  }

  readonly #schedule: NativeMessageNotificationPort["schedule"] = async (
    target,
    message,
    preferences,
    isCurrent,
    work,
  ) => {
    if (!isCurrent()) return undefined;
    const channelId = await this.#device.ensureChannel(preferences.notifications.sound);
    const input = this.#input;
    if (!isCurrent() || !input) return undefined;
    const content = messageNotificationContent(
      this.#readingContext(input),
      target,
      message,
      preferences,
      this.#device.locales(),
    );
    // Under the name of the pushed notification, the two take one place.
    const { authorization } = input.relay ?? {};
    const pushedName = await authorization?.localFcmIdentifier?.(target).catch(() => undefined);
    if (!isCurrent() || this.#input?.relay?.authorization !== authorization) return undefined;
    if (pushedName) work?.bindIdentifier(pushedName);
    shown += 1;
    const identifier = pushedName ?? work?.identifier ?? `velmar:${target.ownerId}:${shown}`;
    const { scopeKey, conversationId, clientMsgId } = target;
    const subject = jsonKey(scopeKey, conversationId, clientMsgId);
    return this.#device.notifications.schedule({ ...content, identifier, subject, channelId });
  };
}
