import { notificationIdentity } from "../../../core/notifications/identity";
import { parseMessageReceptionReceipt } from "../../../core/notifications/MessageReceptionGate";
import type { SessionController } from "../../../core/session/SessionController";
import type { AppStateDoor } from "../../../platform/doors";
import type { MessageReceptionSource } from "../../im/state/MessageReceptionSource";
import type { NativeMessageNotificationLifecycle } from "./NativeMessageNotificationLifecycle";
import {
  isNotifying,
  type NativeNotificationContext,
  receivedNotificationMessage,
} from "./notificationContext";

export interface ReceptionBinding {
  readonly source: MessageReceptionSource;
  readonly session: Pick<SessionController, "snapshot" | "subscribe">;
  readonly lifecycle: Pick<
    NativeMessageNotificationLifecycle,
    "sync" | "notify" | "receiveLive" | "receiveRecovered"
  >;
  /** Whether the caller still wants this binding. */
  readonly isCurrent: () => boolean;
  /** The newest state of the caller; its snapshot may be older than the session's. */
  readonly context: () => NativeNotificationContext;
}

/** A chat is being read only while the app is in front. */
export function nativeNotificationReadingContext(
  context: NativeNotificationContext,
  activity: Pick<AppStateDoor, "isActive">,
): NativeNotificationContext {
  return activity.isActive() ? context : { ...context, activeConversationId: undefined };
}

/** Hands received messages to the lifecycle, and tells it whether the person is looking. */
export function bindNativeNotificationReading(
  binding: ReceptionBinding & { readonly activity: AppStateDoor },
): () => void {
  const { activity, lifecycle, session } = binding;
  const context = () => nativeNotificationReadingContext(binding.context(), activity);
  const unsubscribe = activity.subscribe(() => {
    if (!binding.isCurrent()) return;
    lifecycle.sync({ ...context(), snapshot: session.snapshot });
    void lifecycle.notify();
  });
  try {
    const unbind = bindNativeMessageReceptions({ ...binding, context });
    return () => {
      unsubscribe();
      unbind();
    };
  } catch (failure) {
    unsubscribe();
    throw failure;
  }
}

export function bindNativeMessageReceptions({
  source,
  session,
  lifecycle,
  isCurrent,
  context,
}: ReceptionBinding): () => void {
  let isBound = true;
  const sync = () => lifecycle.sync({ ...context(), snapshot: session.snapshot });

  const receive = (raw: unknown, recovered: boolean) => {
    if (!isBound || !isCurrent()) return;
    const receipt = parseMessageReceptionReceipt(raw);
    sync();
    const { scope, generation, phase, messages } = session.snapshot;
    if (!receipt || receipt.scopeKey !== scope?.scopeKey) return;
    if (!recovered && phase !== "ready") return;
    // After a reconnect a group's message may come after its receipt: the lifecycle looks for it again.
    const message = receivedNotificationMessage(messages, receipt);
    if (message && (message.status !== "server-confirmed" || !isNotifying(message))) return;
    const { conversationId, clientMsgId } = receipt;
    const identity = notificationIdentity(scope, generation, conversationId, clientMsgId);
    if (!identity) return;
    const isTaken = recovered
      ? lifecycle.receiveRecovered(identity)
      : lifecycle.receiveLive(identity);
    if (isTaken) void lifecycle.notify();
  };

  const removers = [
    session.subscribe(() => {
      if (!isBound || !isCurrent()) return;
      sync();
      void lifecycle.notify();
    }),
    source.subscribeLiveMessages((receipt) => receive(receipt, false)),
    source.subscribeRecoveredMessages?.((receipt) => receive(receipt, true)),
  ];
  return () => {
    isBound = false;
    for (const remove of removers) remove?.();
  };
}
