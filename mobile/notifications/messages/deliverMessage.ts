import { withDeadline } from "../../../core/kernel/deadline";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type {
  DeliveryClaim,
  NotificationDeduplicator,
} from "../../../core/notifications/NotificationDeduplicator";
import type { NativeMessageNotificationPort } from "./messageNotificationPort";
import type {
  CleanupTicket,
  NativeNotificationOwnerCleanup,
} from "./NativeNotificationOwnerCleanup";
import type { NativeNotificationTaskBudget } from "./NativeNotificationTaskBudget";
import type { NativeNotificationContext } from "./notificationContext";
import type { NativeNotificationTarget } from "./notificationTarget";

/** What all deliveries of a lifecycle share. */
export interface DeliveryDesk {
  readonly port: NativeMessageNotificationPort;
  readonly timeoutMs: number;
  readonly budget: NativeNotificationTaskBudget;
  readonly ownerCleanup: NativeNotificationOwnerCleanup;
  readonly dedup: NotificationDeduplicator;
  /** The message, while the owner of the target may tell of it. */
  readonly current: (
    target: NativeNotificationTarget,
  ) => { readonly context: NativeNotificationContext; readonly message: ChatMessage } | undefined;
  /** Nobody has to be told of the message any more. */
  readonly settled: (target: NativeNotificationTarget) => void;
}

/** "no-room": to be tried again when another task ends. The failures are those that the person should know. */
export type DeliveryOutcome = "ended" | "no-room" | "failed" | "timed-out";

interface Delivery {
  readonly desk: DeliveryDesk;
  readonly target: NativeNotificationTarget & { readonly ownerId: string };
  readonly claim: DeliveryClaim;
  /** Aborted when the owner ends or the connection goes. */
  readonly signal: AbortSignal;
}

/** Shows one message as a notification, and takes it back when the situation changed meanwhile. */
export async function deliverMessage(delivery: Delivery): Promise<DeliveryOutcome> {
  const { desk, target, claim, signal } = delivery;
  const release = desk.budget.acquire();
  const ticket = release && desk.ownerCleanup.reserve(target.ownerId);
  if (!ticket) {
    release?.();
    desk.dedup.fail(claim);
    return "no-room";
  }
  let deadline: AbortSignal | undefined;
  try {
    await withDeadline(
      (attemptSignal) => {
        deadline = attemptSignal;
        return attempt(delivery, ticket, attemptSignal).finally(release);
      },
      { signal, timeoutMs: desk.timeoutMs },
    );
    return "ended";
  } catch {
    const isOwned = !signal.aborted && desk.current(target) !== undefined;
    desk.dedup.fail(claim);
    if (!deadline) {
      // The owner had ended before the attempt could begin.
      await desk.ownerCleanup.settle(ticket);
      release();
    }
    if (!isOwned) return "ended";
    return deadline?.aborted ? "timed-out" : "failed";
  }
}

/** Goes on after its deadline, until the system has answered: only then its place is free. */
async function attempt(
  { desk, target, claim, signal }: Delivery,
  ticket: CleanupTicket,
  deadline: AbortSignal,
): Promise<void> {
  const { port, dedup, ownerCleanup } = desk;
  const isCurrent = () =>
    !signal.aborted &&
    !deadline.aborted &&
    desk.current(target) !== undefined &&
    dedup.canContinue(claim);
  const neverTell = () => {
    dedup.suppress(target);
    dedup.fail(claim);
    desk.settled(target);
  };
  const giveUp = () => dedup.fail(claim);

  if (!isCurrent()) {
    await ownerCleanup.settle(ticket);
    return giveUp();
  }
  const work = port.beginWork?.(target.ownerId, deadline);
  let isAccepted = false;
  try {
    const isAllowed = await port.permission(deadline);
    if (!isCurrent()) return giveUp();
    if (!isAllowed) return neverTell();

    const isPresented = (await port.alreadyPresented?.(target, isCurrent)) ?? false;
    if (!isCurrent()) return giveUp();
    if (isPresented) return neverTell();

    const { context, message } = desk.current(target) ?? {};
    if (!message || !context?.preferences) return giveUp();
    const identifier = await port.schedule(target, message, context.preferences, isCurrent, work);
    isAccepted = identifier !== undefined && identifier === work?.identifier;

    // Shown just before the connection went, it stays: it would not be shown again.
    const wasShown = () =>
      signal.aborted &&
      dedup.isTerminal(target) &&
      dedup.entry(target, false)?.presentationLease === claim;
    await ownerCleanup.settle(ticket, identifier, !isCurrent() && !wasShown());
    if (identifier === undefined || !isCurrent()) return giveUp();
    if (dedup.finish(claim)) desk.settled(target);
  } finally {
    work?.finish(isAccepted);
    await ownerCleanup.settle(ticket);
  }
}
