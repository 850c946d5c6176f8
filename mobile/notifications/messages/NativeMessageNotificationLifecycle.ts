import { findSnapshotConversation } from "../../../core/messages/chats/snapshotConversations";
import {
  type NotificationIdentity,
  parseNotificationIdentity,
  parseRemoteMessageNotification,
} from "../../../core/notifications/identity";
import { NotificationDeduplicator } from "../../../core/notifications/NotificationDeduplicator";
import { canBrowseCachedHistory } from "../../../core/session/chat/cachedHistory";
import { jsonKey } from "../../../lib/jsonKey";
import { DeliveryQueue, type OwnedTarget } from "./DeliveryQueue";
import type { DeliveryDesk } from "./deliverMessage";
import { LiveReceipts } from "./LiveReceipts";
import type { NativeMessageNotificationPort } from "./messageNotificationPort";
import {
  type NativeNotificationOwnerCleanup,
  nativeNotificationOwnerCleanup,
} from "./NativeNotificationOwnerCleanup";
import { NativeNotificationTaskBudget } from "./NativeNotificationTaskBudget";
import {
  isNotifying,
  isUnread,
  type NativeNotificationContext,
  nativeNotificationCanNavigate,
  nativeNotificationCanPresentRemote,
  nativeNotificationMessage,
  receivedNotificationMessage,
} from "./notificationContext";
import {
  isRecord,
  type NativeNotificationTarget,
  parseNativeNotificationTarget,
} from "./notificationTarget";

const TIMEOUT_MS = 10_000;
export const CLEANUP_ISSUE = "本机通知清理未完成，请检查系统通知。（MOBILE-NOT-02）";
const DELIVERY_ISSUE = "本机通知显示失败，请在通知设置中检查系统权限。（MOBILE-NOT-01）";

/** Whether a notification that arrives while the app runs is shown, and heard. */
export interface PresentationDecision {
  readonly allowed: boolean;
  readonly sound: boolean;
}

const DENIED: PresentationDecision = { allowed: false, sound: false };

const sharedBudget = new NativeNotificationTaskBudget();
let owners = 0;

/**
 * Tells of new messages, each once. All that it shows belongs to its present owner, which is renewed whenever the
 * account, its preferences or the life of the session change; what older owners have shown is removed.
 */
export class NativeMessageNotificationLifecycle {
  readonly #port: NativeMessageNotificationPort;
  readonly #budget: NativeNotificationTaskBudget;
  readonly #ownerCleanup: NativeNotificationOwnerCleanup;
  readonly #dedup: NotificationDeduplicator;
  readonly #live = new LiveReceipts();
  readonly #queue: DeliveryQueue;
  #context: NativeNotificationContext | undefined;
  #active = false;

  /** Whose notifications these are: account, sign-in and user. */
  #identity = "";
  #hasBeenReady = false;
  /** Everything that a new owner begins with. */
  #ownerKey = "";
  #owner = "";
  #cleanupRun: Promise<void> | undefined;
  #unsubscribe: (() => void) | undefined;

  constructor(
    port: NativeMessageNotificationPort,
    timeoutMs = TIMEOUT_MS,
    budget = sharedBudget,
    ownerCleanup?: NativeNotificationOwnerCleanup,
  ) {
    this.#port = port;
    this.#budget = budget;
    this.#ownerCleanup = ownerCleanup ?? discardingCleanup(port);
    this.#dedup = new NotificationDeduplicator(port.now);
    const desk: DeliveryDesk = {
      port,
      timeoutMs,
      budget,
      ownerCleanup: this.#ownerCleanup,
      dedup: this.#dedup,
      current: (target) => this.#current(target),
      settled: (target) => {
        if (target.ownerId === this.#owner) this.#live.delete(target);
      },
    };
    this.#queue = new DeliveryQueue(desk, this.#live, {
      canNotify: () => this.#canNotify,
      ownerId: () => this.#owner,
      candidate: (identity) => this.#candidate(identity),
      failed: (outcome) => {
        if (outcome === "timed-out") this.#renewOwner();
        this.#context?.onError(DELIVERY_ISSUE);
      },
    });
  }

  get ownerId(): string {
    return this.#owner;
  }

  attach(): void {
    if (!this.#owner && this.#context) this.sync(this.#context);
    this.#active = true;
    this.#unsubscribe ??= this.#followCapacity();
    this.retryCleanup().catch(() => {
      if (this.#active) this.#context?.onError(CLEANUP_ISSUE);
    });
  }

  detach(): void {
    this.#active = false;
    this.#unsubscribe?.();
    this.#unsubscribe = undefined;
    this.#live.clear();
    this.#ownerCleanup.retire(this.#owner);
    this.#queue.stop();
    this.#owner = "";
    this.#ownerKey = "";
    this.#dedup.setOwner("");
  }

  /** Removes what former owners have left; rejects when some of it may still be there. */
  retryCleanup(): Promise<void> {
    const run = this.#ownerCleanup.retry();
    const forget = () => {
      if (this.#cleanupRun === run) this.#cleanupRun = undefined;
    };
    this.#cleanupRun = run;
    run.then(forget, forget);
    return run;
  }

  /** Takes the newest state of the app. Cheap while nothing of importance changed. */
  sync(context: NativeNotificationContext): void {
    const previous = this.#context;
    const { snapshot, preferences, userId } = context;
    const { scope, generation, phase } = snapshot;
    const isReady = phase === "ready";
    const identity = jsonKey(
      scope?.serverOrigin ?? null,
      scope?.instanceId ?? null,
      scope?.userId ?? null,
      scope?.scopeKey ?? null,
      generation,
      userId,
    );
    const { enabled = null, preview = null } = preferences?.notifications ?? {};
    const ownerKey = jsonKey(identity, canBrowseCachedHistory(phase), enabled, preview);

    const isNewIdentity = identity !== this.#identity;
    if (isNewIdentity) {
      this.#identity = identity;
      this.#hasBeenReady = false;
    }
    if (ownerKey !== this.#ownerKey || !this.#owner) {
      this.#live.clear();
      this.#ownerKey = ownerKey;
      this.#renewOwner(isNewIdentity);
    } else if (isReady !== (previous?.snapshot.phase === "ready")) {
      this.#live.recoverAll();
      this.#queue.stop();
    }
    this.#context = context;

    // What the person finds there already needs no notification.
    const isFound = isNewIdentity || !this.#hasBeenReady || !previous?.preferences || !enabled;
    this.#dedup.rememberSnapshot(isFound ? snapshot : undefined);
    this.#hasBeenReady ||= isReady;
  }

  /** A message that came over a connection in good order. True when `notify` may have something to do. */
  receiveLive(identity: unknown): boolean {
    return this.#canNotify && this.#receive(identity, false);
  }

  /** An unread message that was found after the connection had been away. */
  receiveRecovered(identity: unknown): boolean {
    const { snapshot, preferences } = this.#context ?? {};
    const isAllowed =
      this.#active &&
      this.#hasBeenReady &&
      preferences?.notifications.enabled === true &&
      snapshot !== undefined &&
      canBrowseCachedHistory(snapshot.phase);
    return isAllowed && this.#receive(identity, true);
  }

  /** Shows what can be shown now; settles when the deliveries and the cleanup under way have ended. */
  notify(): Promise<void> {
    this.#live.prune(this.#port.now());
    if (!this.#canNotify) return Promise.resolve();
    this.#queue.scan();
    const { run } = this.#queue;
    if (!this.#cleanupRun) return run ?? Promise.resolve();
    return Promise.allSettled([run, this.#cleanupRun]).then(() => undefined);
  }

  /** For pushed notifications; after a change of owner it knows none of them any more. */
  captureRemoteReceiver() {
    const owner = this.#owner;
    const received = (data: unknown) =>
      owner !== "" && owner === this.#owner ? parseRemoteMessageNotification(data) : undefined;
    return {
      present: (data: unknown, nativeDisplayed = false): PresentationDecision => {
        const target = received(data);
        if (!target || !this.#active || !this.#context) return DENIED;
        if (!nativeDisplayed) {
          const mayPresent = nativeNotificationCanPresentRemote(this.#context, target);
          return mayPresent ? this.#present(target) : DENIED;
        }
        // The system has shown it already: no notification of this device may follow.
        const { snapshot, preferences } = this.#context;
        const isHere =
          target.scopeKey === snapshot.scope?.scopeKey && target.generation === snapshot.generation;
        if (
          isHere &&
          canBrowseCachedHistory(snapshot.phase) &&
          preferences?.notifications.enabled
        ) {
          this.#dedup.present(target);
          this.#live.delete(target);
        }
        return DENIED;
      },
      open: (data: unknown): boolean => this.#open(received(data)),
    };
  }

  /** Whether one of this device's own notifications, which arrives now, is shown. */
  present(data: unknown): PresentationDecision {
    const target = this.#received(data);
    if (!target || !this.#active || !this.#context) return DENIED;
    // Made under the other preview setting, it may say too much.
    const preview = isRecord(data) ? data["preview"] : undefined;
    const isAllowed =
      preview === this.#context.preferences?.notifications.preview &&
      nativeNotificationMessage(this.#context, target) !== undefined;
    return isAllowed ? this.#present(target, this.#owner) : DENIED;
  }

  /** A tap; true when it opened the chat. What an earlier start of the app has shown leads there too. */
  open(data: unknown): boolean {
    const target = parseNativeNotificationTarget(data);
    const { generation } = this.#context?.snapshot ?? {};
    return this.#open(target && generation !== undefined ? { ...target, generation } : undefined);
  }

  /** None for what a former owner has left. */
  #received(data: unknown): NativeNotificationTarget | undefined {
    const target = parseNativeNotificationTarget(data);
    return target?.ownerId === this.#owner ? target : undefined;
  }

  #present(target: NotificationIdentity, owner?: string): PresentationDecision {
    if (!this.#dedup.present(target, owner)) return DENIED;
    this.#live.delete(target);
    const wantsSound = this.#context?.preferences?.notifications.sound === true;
    return { allowed: true, sound: wantsSound && this.#dedup.sound(target) };
  }

  #open(target: NotificationIdentity | undefined): boolean {
    const context = this.#context;
    if (!target || !this.#active || !context) return false;
    if (!nativeNotificationCanNavigate(context, target) || !this.#dedup.open(target)) return false;
    this.#live.delete(target);
    context.onConversation(target.conversationId);
    return true;
  }

  get #canNotify(): boolean {
    const { snapshot, preferences } = this.#context ?? {};
    return (
      this.#active && snapshot?.phase === "ready" && preferences?.notifications.enabled === true
    );
  }

  #receive(value: unknown, isRecovered: boolean): boolean {
    const identity = parseNotificationIdentity(value);
    const { snapshot } = this.#context ?? {};
    const isHere =
      identity?.scopeKey === snapshot?.scope?.scopeKey &&
      identity?.generation === snapshot?.generation;
    if (!identity || !snapshot || !isHere) return false;
    const now = this.#port.now();
    this.#live.prune(now);
    if (this.#dedup.isTerminal(identity)) {
      this.#live.delete(identity);
      return true;
    }
    if (this.#live.has(identity)) return true;
    const row = findSnapshotConversation(snapshot.conversations, identity.conversationId);
    return this.#live.add(identity, now, { isRecovered, isMuted: !!row?.notificationsMuted });
  }

  /** `clear`: what was told of under the former identity counts no more. */
  #renewOwner(clear = false): void {
    this.#ownerCleanup.retire(this.#owner);
    owners += 1;
    this.#owner = `${this.#port.now().toString(36)}-${owners}`;
    this.#queue.stop();
    this.#dedup.setOwner(this.#owner, clear);
  }

  #followCapacity(): () => void {
    const removers = [this.#budget, this.#ownerCleanup].map(({ subscribe }) =>
      subscribe(this.#queue.resume),
    );
    return () => {
      for (const remove of removers) remove();
    };
  }

  /** One that never can be told of is settled; one that can't yet stays. */
  #candidate(identity: NotificationIdentity): OwnedTarget | undefined {
    const context = this.#context;
    if (!context) return undefined;
    const { snapshot, userId, activeConversationId } = context;
    const message = receivedNotificationMessage(snapshot.messages, identity);
    if (message?.status !== "server-confirmed") return undefined;
    const row = findSnapshotConversation(snapshot.conversations, message.conversationId);
    const isSettled =
      message.senderId === userId ||
      !isNotifying(message) ||
      message.conversationId === activeConversationId ||
      (row?.notificationsMuted && isUnread(context, message) !== undefined);
    if (isSettled) {
      this.#dedup.suppress(identity);
      this.#live.delete(identity);
      return undefined;
    }
    const target = { ...identity, ownerId: this.#owner };
    return nativeNotificationMessage(context, target) ? target : undefined;
  }

  #current(target: NativeNotificationTarget) {
    const context = this.#context;
    if (!this.#active || !context || this.#owner !== target.ownerId) return undefined;
    const message = nativeNotificationMessage(context, target);
    return message && { context, message };
  }
}

const discardingPorts = new WeakMap<object, { discard: (identifier: string) => Promise<void> }>();

/** The cleanup of a port that removes its notifications itself. */
function discardingCleanup({ discard }: NativeMessageNotificationPort) {
  if (!discard) throw new Error("本机通知清理端口尚未配置。");
  let port = discardingPorts.get(discard);
  if (!port) {
    port = { discard };
    discardingPorts.set(discard, port);
  }
  return nativeNotificationOwnerCleanup(port);
}
