/*
 * Asks what a pushed envelope stands for and hands the result to the receiver of messages or to
 * the part for requests. Showing and tapping share one lookup, which checks the envelope, takes a
 * place in the budget, waits for the authorization under a deadline and accepts an answer for the
 * same sign-in only. A lookup that fails or comes late ends as a denial or as false, not as a
 * rejection. After remove, pending lookups lead to nothing, while settled waits until they are
 * over.
 */
import type { BrowserApplicationTarget } from "../../../core/api/presenceRecords";
import { RelayEnvelopeSchema } from "../../../core/api/relayRecords";
import { withDeadline } from "../../../core/kernel/deadline";
import {
  type NotificationIdentity,
  parseRemoteMessageNotification,
} from "../../../core/notifications/identity";
import { RemoteApplicationNotificationSchema } from "../../../core/notifications/remoteApplications";
import { DEFAULT_TAP } from "../../../platform/notificationsDoor";
import type { PresentationDecision } from "../messages/NativeMessageNotificationLifecycle";
import { NativeNotificationTaskBudget } from "../messages/NativeNotificationTaskBudget";
import { isRecord } from "../messages/notificationTarget";
import {
  isNativeRemoteNotification,
  type NotificationRelayAuthorization,
} from "../messages/relayAuthorization";

const PRESENT_MS = 2000;
const OPEN_MS = 5000;
const INITIAL_TAP_MS = 3000;
const DENIED: PresentationDecision = { allowed: false, sound: false };

export interface RemoteNotificationBridgeInput {
  readonly authorization: NotificationRelayAuthorization;
  /** Decides about messages. */
  readonly receiver: {
    readonly present: (message: unknown, nativeDisplayed?: boolean) => PresentationDecision;
    readonly open: (message: unknown) => boolean;
  };
  /** Decides about friend and group requests. */
  readonly application?:
    | {
        readonly present: () => PresentationDecision;
        readonly open: (target: BrowserApplicationTarget) => boolean;
      }
    | undefined;
  readonly isCurrent: () => boolean;
}

/** Turns pushed notifications, which name neither chat nor message, into decisions of the app. */
export interface NativeRemoteNotificationBridge {
  readonly present: (
    notification: unknown,
    nativeDisplayed?: boolean,
  ) => Promise<PresentationDecision>;
  /** A tap; true when it led somewhere. */
  readonly open: (response: unknown) => Promise<boolean>;
  /** What is not decided yet gets no answer any more. */
  readonly remove: () => void;
  /** Resolves when nothing is being decided. */
  readonly settled: () => Promise<void>;
}

/** The home server is asked about a few notifications at a time, whoever asks. */
const sharedBudget = new NativeNotificationTaskBudget();

type Message = NotificationIdentity & {
  readonly schemaVersion: 1;
  readonly kind: "velmar-message";
};
/**
 * Undefined covers each reason to do nothing: no envelope, no free place, a late or failed answer,
 * another sign-in, or a bridge that has ended.
 */
type Found =
  { readonly message: Message } | { readonly application: BrowserApplicationTarget } | undefined;

export function createNativeRemoteNotificationBridge(
  { authorization, receiver, application, isCurrent }: RemoteNotificationBridgeInput,
  budget = sharedBudget,
): NativeRemoteNotificationBridge {
  const ended = new AbortController();
  const running = new Set<Promise<unknown>>();
  const isAlive = () => !ended.signal.aborted && isCurrent();

  const tracked = <Result>(work: Promise<Result>): Promise<Result> => {
    running.add(work);
    // The chain made by finally is a second promise that would reject unhandled if work failed,
    // hence its own catch. The caller gets work itself and still sees the failure.
    void work.finally(() => running.delete(work)).catch(() => undefined);
    return work;
  };

  const findOut = async (notification: unknown, timeoutMs: number): Promise<Found> => {
    const envelope = isAlive() ? envelopeOf(notification) : undefined;
    // Nobody queues for a place: when none is free, the notification is given up at once.
    const free = envelope && budget.acquire();
    if (!free) return undefined;
    const ask = async () => {
      try {
        // Puts the question off until the running synchronous code is done, so a remove called in
        // the same turn still prevents it.
        await undefined;
        return isAlive() ? await authorization.authorize(envelope) : undefined;
      } finally {
        // The place is given back when the authorization settles, not when the deadline passes. A
        // lookup that hangs therefore keeps its place, which bounds the open requests and not just
        // the waiting callers.
        free();
      }
    };
    // What can't be told in time is taken for nothing.
    const answer = await withDeadline(ask, { signal: ended.signal, timeoutMs }).catch(
      () => undefined,
    );
    // The sign-in may have ended during the wait, and then even a good answer must not be used.
    return isAlive() ? readAnswer(answer, authorization) : undefined;
  };

  const present = async (notification: unknown, nativeDisplayed = false) => {
    const found = await findOut(notification, PRESENT_MS);
    if (!found) return DENIED;
    if ("application" in found) return application?.present() ?? DENIED;
    return receiver.present(found.message, nativeDisplayed);
  };

  const open = async (response: unknown) => {
    // Another action than the plain tap is turned down before it costs a lookup.
    if (!isRecord(response) || response["actionIdentifier"] !== DEFAULT_TAP) return false;
    const found = await findOut(response["notification"], OPEN_MS);
    if (!found) return false;
    if ("application" in found) return application?.open(found.application) === true;
    return receiver.open(found.message);
  };

  return {
    present: (notification, nativeDisplayed) => tracked(present(notification, nativeDisplayed)),
    open: (response) => tracked(open(response)),
    remove: () => ended.abort(),
    async settled() {
      // Work can be added during the wait, and allSettled knows only what was in the set when it
      // was called, so the size is read again. Finished work has left by then, because tracked
      // attached its handler first.
      while (running.size > 0) await Promise.allSettled(running);
    },
  };
}

/** What the relay has sent, when it was a relay. */
export function envelopeOf(notification: unknown) {
  // The value comes in untyped, so each level down to request.content.data is tested before it is
  // read.
  if (!isNativeRemoteNotification(notification) || !isRecord(notification)) return undefined;
  const request = notification["request"];
  const content = isRecord(request) ? request["content"] : undefined;
  return isRecord(content) ? RelayEnvelopeSchema.safeParse(content["data"]).data : undefined;
}

/** An answer for another sign-in is none. */
function readAnswer(
  answer: unknown,
  { scopeKey, generation }: NotificationRelayAuthorization,
): Found {
  // Both must match: an answer with the right scopeKey but generation 2 is refused where 1 is
  // current.
  const isHere = (found: { scopeKey: string; generation: number }) =>
    found.scopeKey === scopeKey && found.generation === generation;
  const application = RemoteApplicationNotificationSchema.safeParse(answer).data;
  // An application answer for another sign-in ends here and is not tried as a message.
  if (application) return isHere(application) ? { application: application.target } : undefined;
  const message = parseRemoteMessageNotification(answer);
  return message && isHere(message)
    ? { message: { ...message, schemaVersion: 1, kind: "velmar-message" } }
    : undefined;
}

/** Tells the relay session that the tap which started the app has been dealt with. Never rejects. */
export async function completeNativeRemoteNotificationInitialization(
  ready: Promise<void> | undefined,
  bridge: Pick<NativeRemoteNotificationBridge, "settled">,
  authorization: NotificationRelayAuthorization,
  isCurrent: () => boolean,
  onFailure: () => void,
): Promise<void> {
  try {
    // The limit covers ready alone, and a missing ready passes at once. The wait for settled below
    // relies on the deadline that each lookup has.
    await withDeadline(async () => ready, { timeoutMs: INITIAL_TAP_MS });
  } catch {
    if (!isCurrent()) return;
    authorization.initialResponseHandled?.(false);
    onFailure();
    return;
  }
  if (isCurrent()) await bridge.settled();
  // Asked once more, since the sign-in may have ended while the bridge settled; its authorization
  // then gets no report.
  if (isCurrent()) authorization.initialResponseHandled?.();
}
