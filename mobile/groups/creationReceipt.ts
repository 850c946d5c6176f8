import { CoreError, toldRefusal } from "../../core/kernel/CoreError";
import type { SessionController } from "../../core/session/SessionController";
import type { CreateGroupInput } from "../../core/social/createGroupInput";
import { readSettled } from "../../core/social/groupReadRaces";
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
  const found = isSubmit ? undefined : await findCreated(session, input);
  try {
    // What never arrived is sent again. The input fixes the group's id, so there is one group at most.
    const created = found ?? (await session.createGroup(input));
    setReceipt((held) => (isSameCreation(held, receipt) ? { ...held, created } : held));
    return created;
  } catch (failure) {
    if (toldRefusal(failure)) {
      setReceipt((held) => (isSameCreation(held, receipt) ? undefined : held));
    }
    throw failure;
  }
}

/** Undefined when the group was never made; fails when that can't be known. */
function findCreated(
  session: Pick<SessionController, "reconcileGroupCreation">,
  input: CreateGroupInput,
): Promise<GroupSummary | undefined> {
  return readSettled(() => session.reconcileGroupCreation(input)).catch((failure) => {
    if (failure instanceof CoreError && failure.code === "INVALID_GROUP") return undefined;
    throw failure;
  });
}

function isSameCreation(
  held: GroupCreationReceipt | undefined,
  { generation, input }: GroupCreationReceipt,
): held is GroupCreationReceipt {
  return held?.generation === generation && held.input.clientRequestId === input.clientRequestId;
}
