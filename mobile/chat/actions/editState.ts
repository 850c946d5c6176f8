import { MAX_TEXT_LENGTH } from "../../../core/kernel/limits";
import { isOutcomeOpen } from "../../../core/kernel/openOutcome";
import type { TextMessage } from "../../../core/messages/chatMessage";
import type { TextEditReceipt } from "../../../core/session/state/textEditJournal";

export interface EditInput {
  /** What is known of an earlier edit of the message. */
  readonly receipt: TextEditReceipt | undefined;
  /** The message as the session has it now. */
  readonly current: TextMessage | undefined;
  /** The version that the person edits. */
  readonly baseline: TextMessage;
  readonly text: string;
}

export interface EditState {
  /** The earlier edit is on its way. */
  readonly saving: boolean;
  /** The earlier edit was sent, and no answer came: nobody knows whether it took effect. */
  readonly unconfirmed: boolean;
  /** The earlier edit took effect, and the page still shows the version before it. */
  readonly alreadySaved: boolean;
  /** The message was changed elsewhere. */
  readonly conflict: boolean;
  readonly invalid: boolean;
}

const revisionOf = ({ editRevision = 0 }: TextMessage) => editRevision;

export function editState({ receipt, current, baseline, text }: EditInput): EditState {
  const isOpen = isOutcomeOpen(receipt?.state);
  const saving = receipt?.state === "pending" && receipt.running;
  const request = receipt?.state === "confirmed" ? receipt.request : undefined;
  const applied =
    request !== undefined &&
    current !== undefined &&
    revisionOf(current) === request.expectedRevision + 1 &&
    current.text === request.text;
  const differs =
    current !== undefined &&
    (revisionOf(current) !== revisionOf(baseline) || current.text !== baseline.text);
  return {
    saving,
    unconfirmed: isOpen && !saving,
    alreadySaved: applied && revisionOf(baseline) <= request.expectedRevision,
    conflict: !isOpen && !applied && differs,
    invalid: text.trim() === "" || text.length > MAX_TEXT_LENGTH,
  };
}
