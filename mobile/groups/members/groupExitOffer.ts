import type { GroupExitCheck, GroupExitState } from "../../../core/session/state/groupReceipts";
import {
  type GroupExitInput,
  groupExitMatches,
  groupExitOutcome,
} from "../../../core/social/groupExit";
import type { GroupDetails } from "../../../core/social/groupRecords";
import type { GroupExitKnowledge } from "./groupExitTexts";

export interface GroupExitSight {
  readonly receipt: GroupExitState;
  /** The page's details, be they old. */
  readonly details: GroupDetails | undefined;
  readonly detailsCurrent: boolean;
  /** The last check, while nothing has changed since. */
  readonly check: GroupExitCheck | undefined;
  readonly failed: boolean;
}

export interface GroupExitOffer extends GroupExitKnowledge {
  /** What the control would do; there is none when absent. "continue" goes on from an open request. */
  readonly control: GroupExitInput["action"] | "continue" | undefined;
}

/** What a page may offer and say, from the request that the session keeps and the group as it is known. */
export function groupExitOffer(sight: GroupExitSight): GroupExitOffer {
  const { receipt, details, detailsCurrent, failed } = sight;
  const isJoined = details?.membership === "joined";
  const action = details?.selfMember?.role === "owner" ? "dismiss" : "quit";
  if (receipt.state === "idle") {
    const control = isJoined ? action : undefined;
    return { control, outcome: undefined, matched: false, failed };
  }
  const { request, state } = receipt;
  const isChecked = sight.check?.request.clientOperationId === request.clientOperationId;
  const check = isChecked ? sight.check : undefined;
  const known = check?.details ?? (detailsCurrent ? details : undefined);
  const outcome = known ? groupExitOutcome(request, known) : undefined;
  const matched =
    state === "confirmed" && outcome !== undefined && groupExitMatches(request, outcome);
  const isJoinedAgain =
    (outcome === "membership-changed" || outcome === "group-replaced") &&
    known?.membership === "joined" &&
    isJoined;
  const control =
    state === "unconfirmed"
      ? "continue"
      : state === "confirmed" && isJoinedAgain
        ? action
        : undefined;
  return { control, outcome, matched, failed };
}
