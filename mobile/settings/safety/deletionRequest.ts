import type { DeletionStatus } from "../../../core/api/safetyRecords";
import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual } from "../../../core/i18n/localizedText";
import { CoreError } from "../../../core/kernel/CoreError";

export const DELETION_STATUS_LABELS: Readonly<Record<DeletionStatus["status"], LocalizedText>> = {
  requested: bilingual("删除申请已受理", "Deletion request received"),
  processing: bilingual("账号删除处理中", "Deletion in progress"),
  completed: bilingual("账号删除已完成", "Account deletion completed"),
};

/** Whether the request may have reached the server all the same. */
export function mayHaveArrived(failure: unknown): boolean {
  if (!(failure instanceof CoreError)) return false;
  const { code, status } = failure;
  return (
    code === "REQUEST_TIMEOUT" ||
    code === "NETWORK_ERROR" ||
    code === "INVALID_RESPONSE" ||
    (code === "HTTP_ERROR" && status !== undefined && status >= 500)
  );
}

/** The server knows no request of this kind. */
export function isUnknownRequest(failure: unknown): boolean {
  return (
    failure instanceof CoreError &&
    failure.status === 404 &&
    failure.serverCode === "SAFETY_NOT_FOUND"
  );
}
