import { z } from "zod";
import { jsonKey } from "../../../lib/jsonKey";
import type { AccountScope } from "../../kernel/accountScope";
import { boundedText, countNumber, idText, positiveNumber, uuid } from "../../kernel/fields";
import { MAX_TEXT_LENGTH } from "../../kernel/limits";
import { type TextMessage, TextMessageSchema } from "../../messages/chatMessage";

/** Names the message that an edit is about. */
export const textEditKey = ({
  scopeKey,
  conversationId,
  clientMsgId,
}: Pick<TextMessage, "scopeKey" | "conversationId" | "clientMsgId">): string =>
  jsonKey(scopeKey, conversationId, clientMsgId);

/** The most unconfirmed edits one account may have. */
export const MAX_PENDING_TEXT_EDITS = 128;

export const TextEditOperationIdSchema = uuid;

const EditRequestFields = {
  scopeKey: boundedText(1, 4096),
  conversationId: boundedText(1, 512),
  clientMsgId: idText,
  serverMsgId: idText,
  sequence: positiveNumber,
  expectedRevision: countNumber,
  text: boundedText(1, MAX_TEXT_LENGTH),
};

export const TextEditRequestSchema = z.strictObject({
  ...EditRequestFields,
  clientOperationId: TextEditOperationIdSchema.optional(),
});
export type TextEditRequest = z.infer<typeof TextEditRequestSchema>;

export const PersistedTextEditSchema = z
  .strictObject({
    version: z.literal(1),
    baseline: TextMessageSchema,
    request: z.strictObject({
      ...EditRequestFields,
      text: EditRequestFields.text.refine((text) => text.trim() !== ""),
      clientOperationId: TextEditOperationIdSchema,
    }),
  })
  .refine(
    ({ baseline, request }) =>
      baseline.status === "server-confirmed" &&
      baseline.scopeKey === request.scopeKey &&
      baseline.conversationId === request.conversationId &&
      baseline.clientMsgId === request.clientMsgId &&
      baseline.serverMsgId === request.serverMsgId &&
      baseline.sequence === request.sequence &&
      (baseline.editRevision ?? 0) === request.expectedRevision,
    "Edit request does not match its baseline",
  );
export type PersistedTextEdit = z.infer<typeof PersistedTextEditSchema>;

/** Durable store of edits whose outcome is not known yet, kept per account. */
export interface TextEditJournal {
  read(scope: AccountScope): Promise<readonly PersistedTextEdit[]>;
  save(scope: AccountScope, record: PersistedTextEdit): Promise<void>;
  remove(scope: AccountScope, clientOperationId: string): Promise<void>;
  clear(scope: AccountScope): Promise<void>;
  createOperationId(): string;
}

export type TextEditState = "pending" | "uncertain" | "confirmed" | "rejected";

/** What the edit screen sees of a message's latest edit. */
export interface TextEditReceipt {
  readonly baseline: TextMessage;
  readonly request: TextEditRequest;
  readonly state: TextEditState;
  /** The edit's own submission is in progress. */
  readonly running: boolean;
  /** A check of the outcome is in progress. */
  readonly checking: boolean;
}
