import type { SessionLease } from "../../kernel/SessionScope";
import type { GroupOperationRequest, groupOperationMatches } from "../../social/groupAdmission";
import type { GroupApplication } from "../../social/groupApplicationRecords";
import type { GroupExitInput, GroupExitOutcome } from "../../social/groupExit";
import type { GroupMemberPresence } from "../../social/groupMembers";
import type { GroupMutationTiming } from "../../social/groupMutationMatching";
import type { GroupDetails } from "../../social/groupRecords";

/** How far an operation whose outcome may be unknown has come. */
export type GroupReceiptState = "pending" | "confirmed" | "unconfirmed" | "uncertain";

export interface GroupExitReceipt {
  readonly lease: SessionLease;
  readonly request: Readonly<GroupExitInput>;
  readonly identity: string;
  state: GroupReceiptState;
  /** The messaging client was asked, so the exit may have taken effect. */
  submitted: boolean;
  inFlight: boolean;
  task?: Promise<void>;
}

export type GroupExitState =
  { state: "idle" } | { state: GroupReceiptState; request: GroupExitInput; submitted: boolean };

export interface GroupExitCheck {
  state: GroupReceiptState;
  request: GroupExitInput;
  details: GroupDetails;
  outcome: GroupExitOutcome;
}

export interface GroupMutationReceipt {
  readonly lease: SessionLease;
  readonly request: GroupOperationRequest;
  readonly identity: string;
  state: GroupReceiptState;
  submitted: boolean;
  readonly timing: GroupMutationTiming;
  /** Absent for a join restored from the journal. */
  task?: Promise<void>;
}

export type GroupMutationState =
  | { state: "idle" }
  | { state: GroupReceiptState; clientOperationId: string; kind: GroupOperationRequest["kind"] };

export interface GroupMutationCheck {
  state: GroupReceiptState;
  clientOperationId: string;
  details: GroupDetails;
  members: readonly GroupMemberPresence[];
  application?: GroupApplication | null;
  /** The timed mute had its effect and has run out. */
  expired?: true;
  admissionOutcome?: NonNullable<ReturnType<typeof groupOperationMatches>["admissionOutcome"]>;
}
