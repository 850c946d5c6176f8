import type { RefObject } from "react";
import type { GroupOperationRequest } from "../../core/social/groupAdmission";
import type { IsStillCurrent } from "./useGroupPreparation";
import type { NativeGroupWorkflowHandle } from "./workflow/useNativeGroupWorkflow";

/** Of the newest drawing: what an older one hands out refuses to work after the next event of any group. */
export type LatestWorkflow = Readonly<
  RefObject<Pick<NativeGroupWorkflowHandle, "refresh" | "readError" | "run" | "management">>
>;

const ATTEMPTS = 10;
const DRAWN_MS = 50;

/** Reads the group, once more when an event has overtaken the reading. */
export async function refreshSettled(workflow: LatestWorkflow, isCurrent: IsStillCurrent) {
  for (let attempt = 0; attempt < ATTEMPTS && isCurrent(); attempt += 1) {
    const details = await workflow.current.refresh();
    if (details) return details;
    // Time for the page to be drawn anew, with a handle for the group as it is now.
    await new Promise((drawn) => setTimeout(drawn, DRAWN_MS));
    if (workflow.current.readError) return undefined;
  }
  return undefined;
}

/**
 * Runs an operation of a group. While an event has the group read again the operation is refused without a
 * word, so it is tried again then. "refused" when it never began.
 */
export async function runSettled(
  workflow: LatestWorkflow,
  isCurrent: IsStillCurrent,
  request: GroupOperationRequest,
  label: string,
  targetName?: string,
): Promise<"confirmed" | "open" | "refused"> {
  const { groupId, clientOperationId } = request.input;
  for (let attempt = 0; attempt < ATTEMPTS && isCurrent(); attempt += 1) {
    if (await workflow.current.run(request, label, targetName)) return "confirmed";
    const { operation } = workflow.current.management.get(groupId);
    if (operation?.request.input.clientOperationId === clientOperationId) return "open";
    await refreshSettled(workflow, isCurrent);
  }
  return "refused";
}
