import { z } from "zod";
import type { AccountScope } from "../../kernel/accountScope";
import { boundedText, idText, timeMs, userId } from "../../kernel/fields";
import { RequestJoinGroupInputSchema } from "../../social/groupApplicationRecords";

/** The most unconfirmed join requests one account may have. */
export const MAX_PENDING_GROUP_JOINS = 32;

export const PersistedGroupJoinSchema = z.strictObject({
  version: z.literal(1),
  scopeKey: boundedText(1, 4096),
  applicantUserId: userId,
  request: z.strictObject({
    ...RequestJoinGroupInputSchema.shape,
    groupCreatedAtMs: timeMs,
  }),
  groupName: idText,
  startedAtMs: timeMs,
});
export type PersistedGroupJoin = z.infer<typeof PersistedGroupJoinSchema>;

/** Durable store of join requests whose outcome is not known yet. Its calls never overlap. */
export interface GroupJoinJournal {
  read(scope: AccountScope): Promise<readonly PersistedGroupJoin[]>;
  save(scope: AccountScope, record: PersistedGroupJoin): Promise<void>;
  remove(scope: AccountScope, clientOperationId: string): Promise<void>;
  clear(scope: AccountScope): Promise<void>;
}
