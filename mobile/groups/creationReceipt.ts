import { CoreError, isContentPublicationRefusal, toldRefusal } from "../../core/kernel/CoreError";
import type { SessionController } from "../../core/session/SessionController";
import type { CreateGroupInput } from "../../core/social/createGroupInput";
import type { GroupSummary } from "../../core/social/groupRecords";
import type { GroupCreationReceipt, ProductContextValue } from "../ui/page/contracts";

export type GroupCreationRequest =
  { readonly submit: CreateGroupInput } | { readonly check: GroupCreationReceipt };

/**
 * Creates a group, or finds out how an earlier creation ended. The receipt is kept before anything is sent and only
 * goes when the server has refused.
 */
export async function resolveNativeGroupCreation(
  session: Pick<SessionController, "snapshot" | "createGroup" | "reconcileGroupCreation">,
  request: GroupCreationRequest,
  setReceipt: ProductContextValue["setCreationReceipt"],
): Promise<GroupSummary> {
  const { generation } = session.snapshot;
  const isSubmit = "submit" in request;
  const receipt = isSubmit ? { generation, input: request.submit } : request.check;
  if (receipt.generation !== generation) {
    throw new CoreError("STALE_SESSION", "登录状态已变化。");
  }
  if (receipt.created) return receipt.created;
  if (isSubmit) setReceipt(receipt);
  const { input } = receipt;
  // What never arrived is sent again. The input fixes the group's id, so there is one group at most.
  const create = () => session.createGroup(input);
  let isMissing = isSubmit;
  const find = () =>
    session.reconcileGroupCreation(input).catch((failure) => {
      isMissing = failure instanceof CoreError && failure.code === "INVALID_GROUP";
      return create();
    });
  try {
    const created = await (isSubmit ? create() : find());
    setReceipt((held) => (isSameCreation(held, receipt) ? { ...held, created } : held));
    return created;
  } catch (failure) {
    // Of one that may have been made only the look at it may have been refused.
    if (isMissing ? toldRefusal(failure) : isContentPublicationRefusal(failure)) {
      setReceipt((held) => (isSameCreation(held, receipt) ? undefined : held));
    }
    throw failure;
  }
}

function isSameCreation(
  held: GroupCreationReceipt | undefined,
  { generation, input }: GroupCreationReceipt,
): held is GroupCreationReceipt {
  return held?.generation === generation && held.input.clientRequestId === input.clientRequestId;
}
