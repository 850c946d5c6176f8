import type { RefObject } from "react";
import type { GroupOperationRequest } from "../../core/social/groupAdmission";
import type { NativeGroupWorkflowHandle } from "./workflow/useNativeGroupWorkflow";

/** Of the newest drawing: a task goes on while the page is drawn anew. */
export type LatestWorkflow = Readonly<
  RefObject<Pick<NativeGroupWorkflowHandle, "refresh" | "run" | "management">>
>;

/** Runs an operation of a group: "open" when its outcome is not known yet, "refused" when it never began. */
export async function runOperation(
  workflow: LatestWorkflow,
  request: GroupOperationRequest,
  label: string,
  targetName?: string,
): Promise<"confirmed" | "open" | "refused"> {
  if (await workflow.current.run(request, label, targetName)) return "confirmed";
  const { groupId, clientOperationId } = request.input;
  const { operation } = workflow.current.management.get(groupId);
  return operation?.request.input.clientOperationId === clientOperationId ? "open" : "refused";
}
