/*
 * Carries one group exit from the first tap to the session's answer, as a small state machine that
 * a page can subscribe to. Data from the page is fetched through a getter at each step, because
 * the page may be drawn anew during an await. A capture from the guard marks the view in which an
 * attempt or a check began, and later steps go on only while that view still holds. The session's
 * receipt, matched by its client operation id, decides whether the group was really left and
 * whether a new request may start.
 */
import { CoreError } from "../../../core/kernel/CoreError";
import { isOutcomeOpen } from "../../../core/kernel/openOutcome";
import type { SessionController } from "../../../core/session/SessionController";
import type { GroupExitCheck } from "../../../core/session/state/groupReceipts";
import { type GroupExitInput, groupExitAllowed } from "../../../core/social/groupExit";
import { readSettled } from "../../../core/social/groupReadRaces";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { Subscribable } from "../../../lib/subscribable";
import { type GroupExitCapture, NativeGroupExitGuard } from "./NativeGroupExitGuard";

/**
 * The phases follow one another in this order, and each of the later ones can fall back to idle.
 * The first reading belongs to preparing, the open question to confirming, the second reading to
 * validating.
 */
export type GroupExitPhase = "idle" | "preparing" | "confirming" | "validating" | "submitting";

export interface GroupExitFailure {
  /**
   * "changed" means that the view or the group is no longer what the question was about;
   * "membership-changed" that the second reading rules the request out; "unconfirmed" that sending
   * threw and the outcome is not known here; "preparation" that a reading or the building of the
   * request failed; "check" that asking for the outcome failed.
   */
  readonly kind: "changed" | "membership-changed" | "unconfirmed" | "preparation" | "check";
  readonly cause?: unknown;
}

export interface GroupExitFlowState {
  readonly phase: GroupExitPhase;
  /**
   * Kept apart from the phase because a check may run while a request is still being submitted.
   */
  readonly checking: boolean;
  readonly failure: GroupExitFailure | undefined;
  /** The last check of an earlier request, and when it was made. */
  readonly check: { readonly revision: number; readonly value: GroupExitCheck } | undefined;
}

/** The page of the newest drawing. */
export interface GroupExitPage {
  readonly session: Pick<
    SessionController,
    | "snapshot"
    | "getGroupDetails"
    | "getGroupMutationState"
    | "getGroupExitState"
    | "exitGroup"
    | "reconcileGroupExit"
  >;
  readonly groupId: string;
  readonly scopeKey: string | undefined;
  readonly generation: number;
  readonly active: boolean;
  readonly ready: boolean;
  /** The page has reasons of its own to refuse. */
  readonly disabled: boolean;
  readonly selfUserId: string;
  readonly details: GroupDetails | undefined;
  /**
   * When false, or when there are no details, begin reads the group itself before it asks.
   */
  readonly detailsCurrent: boolean;
  /** Gives the withdrawal of the question. */
  readonly ask: (question: GroupExitQuestion) => () => void;
  readonly returnAfterGroupExit: (groupId: string) => void;
}

export interface GroupExitQuestion {
  readonly action: GroupExitInput["action"];
  readonly name: string;
  /**
   * Works once, while its attempt is the current one and the phase is confirming. Later calls do
   * nothing.
   */
  readonly confirm: () => void;
  readonly cancel: () => void;
}

/**
 * Compared by reference: a callback that holds an older attempt than the flow has no effect.
 */
interface Attempt {
  readonly capture: GroupExitCapture;
  /** The settled request that the person goes on from. */
  readonly operationId: string | undefined;
}

const IDLE: GroupExitFlowState = {
  phase: "idle",
  checking: false,
  failure: undefined,
  check: undefined,
};

/**
 * Leaves or dismisses the group of one page: reads it, asks, reads it again, and sends. The session keeps the
 * request and how it ended; here is only what the page is doing about it.
 */
export class GroupExitFlow {
  readonly #page: () => GroupExitPage;
  readonly #guard = new NativeGroupExitGuard();
  readonly #state = new Subscribable(IDLE);
  /**
   * Taken from #state while the fields are initialised, so #state must stay declared above.
   */
  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;
  #attempt: Attempt | undefined;
  #check: GroupExitCapture | undefined;
  /**
   * Stays set after an answer, so reset may also withdraw a question that was already answered.
   */
  #withdraw: (() => void) | undefined;

  constructor(page: () => GroupExitPage) {
    this.#page = page;
  }

  /** Another view of the page begins with nothing; a request that is on its way goes on without it. */
  readonly reset = (): void => {
    this.#guard.invalidate();
    this.#withdraw?.();
    this.#withdraw = undefined;
    // A step that resumes from its await after this no longer finds its own attempt, so #end
    // leaves the new view's state alone.
    this.#attempt = undefined;
    this.#check = undefined;
    this.#state.publish(IDLE);
  };

  /** Lets the guard know what the session and the page are now. */
  readonly observe = (): void => {
    const { session, groupId, scopeKey, generation, active, ready } = this.#page();
    const live = session.snapshot;
    // The page counts as live only if it was drawn for the session as it is now. A page of
    // generation 3 with the session at 4 is reported as not ready, even if its own ready flag is
    // still true.
    const isLive =
      live.phase === "ready" && live.generation === generation && live.scope?.scopeKey === scopeKey;
    this.#guard.update({
      controller: session,
      groupId,
      scopeKey: live.scope?.scopeKey,
      generation: live.generation,
      active,
      ready: ready && isLive,
      groupsRevision: live.groupsRevision,
      recoveryRevision: live.recoveryRevision,
    });
  };

  readonly begin = async (operationId: string | undefined, newId: () => string): Promise<void> => {
    const { phase, checking } = this.getSnapshot();
    // The phase leaves idle before the first await, so a second tap during the reading ends here.
    if (phase !== "idle" || checking || !this.#isPermitted(operationId)) return;
    const capture = this.#capture();
    if (!capture) return;
    const attempt = { capture, operationId };
    this.#attempt = attempt;
    this.#change({ phase: "preparing", failure: undefined, check: undefined });
    const { session, groupId, selfUserId, details: shown, detailsCurrent } = this.#page();
    try {
      const details =
        detailsCurrent && shown ? shown : await readSettled(() => session.getGroupDetails(groupId));
      // The reading took time, so both the view and the permission are asked for again before a
      // question appears.
      if (!this.#isVisible(capture) || !this.#isPermitted(operationId)) {
        this.#end(attempt, { kind: "changed" });
        return;
      }
      const request = nativeGroupExitRequest(details, selfUserId, newId());
      // Must come before ask: confirm and cancel are ignored in any other phase, even if the
      // answer came at once.
      this.#change({ phase: "confirming" });
      this.#withdraw = this.#page().ask({
        action: request.action,
        name: details.name,
        confirm: () => void this.#submit(attempt, request, details),
        cancel: () => this.#cancel(attempt),
      });
    } catch (cause) {
      this.#end(attempt, { kind: "preparation", cause });
    }
  };

  /** Asks the session how the request ended that the page shows. */
  readonly check = async (): Promise<void> => {
    const { phase, checking } = this.getSnapshot();
    const { session, groupId, active, ready } = this.#page();
    const receipt = session.getGroupExitState(groupId);
    // Submitting is allowed too, since the session may hold a receipt while exitGroup has not
    // returned yet.
    const mayCheck = !checking && (phase === "idle" || phase === "submitting") && active && ready;
    if (receipt.state === "idle" || !mayCheck) return;
    const capture = this.#capture();
    if (!capture) return;
    this.#check = capture;
    this.#change({ checking: true, failure: undefined });

    const { clientOperationId } = receipt.request;
    // Evaluated after the await: an answer is used only if the view still holds and the receipt is
    // still for the request that was asked about.
    const counts = () => this.#isVisible(capture) && this.#receiptId() === clientOperationId;
    try {
      const value = await session.reconcileGroupExit({ groupId, clientOperationId });
      if (counts()) {
        this.#change({ check: { revision: session.snapshot.groupsRevision, value } });
        if (value.state === "confirmed") this.#page().returnAfterGroupExit(groupId);
      }
    } catch (cause) {
      if (counts()) this.#change({ check: undefined, failure: { kind: "check", cause } });
    }
    // After a reset the field no longer holds this capture, and the checking flag of the new view
    // must not be touched.
    if (this.#check !== capture) return;
    this.#check = undefined;
    this.#change({ checking: false });
  };

  /**
   * Reads the group again even if the page's details were current, then compares the result with
   * what the person was asked about. The request keeps the ids and times of the question, so an
   * exit meant for an earlier membership is not silently renewed.
   */
  async #submit(attempt: Attempt, request: GroupExitInput, asked: GroupDetails): Promise<void> {
    if (this.#attempt !== attempt || this.getSnapshot().phase !== "confirming") return;
    const { capture, operationId } = attempt;
    const { session, groupId, selfUserId } = this.#page();
    if (!this.#isVisible(capture) || !this.#isPermitted(operationId)) {
      this.#end(attempt, { kind: "changed" });
      return;
    }
    this.#change({ phase: "validating", failure: undefined });
    let details: GroupDetails;
    try {
      details = await readSettled(() => session.getGroupDetails(groupId));
    } catch (cause) {
      this.#end(attempt, { kind: "preparation", cause });
      return;
    }
    // The confirmation was for the group as it stood there. Other groups may have changed meanwhile.
    const isUnchanged =
      this.#guard.canConfirm(capture) || JSON.stringify(details) === JSON.stringify(asked);
    if (!this.#isVisible(capture) || !isUnchanged) {
      this.#end(attempt, { kind: "changed" });
      return;
    }
    if (!this.#isPermitted(operationId) || !groupExitAllowed(request, details, selfUserId)) {
      this.#end(attempt, { kind: "membership-changed" });
      return;
    }
    this.#change({ phase: "submitting" });
    try {
      await session.exitGroup(request);
      // A return without an error is not enough to leave the page: the receipt must be confirmed
      // and carry this request's id. Otherwise the phase goes back to idle and the receipt tells
      // the rest.
      const { state } = session.getGroupExitState(groupId);
      const isDone = state === "confirmed" && this.#receiptId() === request.clientOperationId;
      if (isDone && this.#isVisible(capture)) this.#page().returnAfterGroupExit(groupId);
      this.#end(attempt);
    } catch (cause) {
      this.#end(attempt, { kind: "unconfirmed", cause });
    }
  }

  #cancel(attempt: Attempt): void {
    if (this.#attempt !== attempt || this.getSnapshot().phase !== "confirming") return;
    this.#end(attempt);
    this.#guard.invalidate();
  }

  /** The page is free again in any case; a view that the attempt was not made in hears nothing of it. */
  #end(attempt: Attempt, failure?: GroupExitFailure): void {
    if (this.#attempt !== attempt) return;
    const isShown = this.#isVisible(attempt.capture);
    this.#attempt = undefined;
    // For a view that is gone the spread adds nothing, and the failure field keeps its value. For
    // a visible one, a missing failure clears the field.
    this.#change({ phase: "idle", ...(isShown && { failure }) });
  }

  #capture(): GroupExitCapture | undefined {
    this.observe();
    return this.#guard.capture();
  }

  /**
   * Observes first, so that the guard judges the page and session of this moment and not those of
   * the last drawing.
   */
  #isVisible(capture: GroupExitCapture): boolean {
    this.observe();
    return this.#guard.visible(capture);
  }

  /** Whether the page may start something now, going on from the request that it was asked for. */
  #isPermitted(operationId: string | undefined): boolean {
    const { session, groupId, active, ready, disabled } = this.#page();
    if (disabled || !active || !ready) return false;
    const receipt = session.getGroupExitState(groupId);
    if (isOutcomeOpen(receipt.state) || isOutcomeOpen(session.getGroupMutationState(groupId).state))
      return false;
    // With a settled receipt "a", begin("a") may go on and begin(undefined) may not. Without a
    // receipt it is the other way round.
    return this.#receiptId() === operationId;
  }

  #receiptId(): string | undefined {
    const { session, groupId } = this.#page();
    const receipt = session.getGroupExitState(groupId);
    return receipt.state === "idle" ? undefined : receipt.request.clientOperationId;
  }

  /**
   * Merges into the current state: a field left out keeps its value, a field given as undefined is
   * cleared.
   */
  #change(change: Partial<GroupExitFlowState>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }
}

/** The owner dismisses a group, everybody else leaves it. Fails when the account can do neither now. */
export function nativeGroupExitRequest(
  { id, createdAtMs, selfMember, ...group }: GroupDetails,
  selfUserId: string,
  clientOperationId: string,
): GroupExitInput {
  const request: GroupExitInput = {
    action: selfMember?.role === "owner" ? "dismiss" : "quit",
    groupId: id,
    clientOperationId,
    groupCreatedAtMs: createdAtMs,
    joinedAtMs: selfMember?.joinedAtMs ?? 0,
  };
  // Throws before any question is put; begin turns this into a "preparation" failure.
  if (!groupExitAllowed(request, { id, createdAtMs, selfMember, ...group }, selfUserId)) {
    throw new CoreError("INVALID_GROUP", "群组或成员身份已变化，请重新核对后确认。");
  }
  return request;
}
