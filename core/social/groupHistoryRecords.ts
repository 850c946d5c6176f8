import { z } from "zod";
import { countNumber, positiveNumber } from "../kernel/fields";
import { GroupIdSchema } from "./groupMembers";
import { GroupSummarySchema } from "./groupRecords";

/** A setting of one generation of a group. Each change raises the revision. */
const setting = {
  groupId: GroupIdSchema,
  groupCreatedAtMs: positiveNumber,
  revision: countNumber,
};

/** Whether a group stands in the server's public directory. */
export const GroupVisibilitySchema = z.object({ ...setting, isPublic: z.boolean() }).strict();
export type GroupVisibility = z.infer<typeof GroupVisibilitySchema>;

/** The setting as it was read, with `isPublic` changed. */
export const SetGroupVisibilitySchema = GroupVisibilitySchema;
export type SetGroupVisibility = GroupVisibility;

export const PublicGroupPageRequestSchema = z
  .object({ limit: z.number().int().min(1).max(30), cursor: GroupIdSchema.optional() })
  .strict();
export type PublicGroupPageRequest = z.infer<typeof PublicGroupPageRequestSchema>;

export const PublicGroupPageSchema = z
  .object({ items: z.array(GroupSummarySchema).max(30), nextCursor: GroupIdSchema.optional() })
  .strict();
export type PublicGroupPage = z.infer<typeof PublicGroupPageSchema>;

/** What a new member may read of the time before joining; "since" counts from the start of the day in UTC. */
export const GroupHistoryPolicySchema = z.discriminatedUnion("mode", [
  z.object({ mode: z.literal("none") }).strict(),
  z.object({ mode: z.literal("all") }).strict(),
  z.object({ mode: z.literal("since"), date: z.string().refine(isCalendarDate) }).strict(),
]);
export type GroupHistoryPolicy = z.infer<typeof GroupHistoryPolicySchema>;

export const GroupHistorySettingsSchema = z
  .object({ ...setting, policy: GroupHistoryPolicySchema })
  .strict();
export type GroupHistorySettings = z.infer<typeof GroupHistorySettingsSchema>;

/** The messages that one member may read in one group. */
export const GroupHistoryWindowSchema = z
  .object({
    groupId: GroupIdSchema,
    minSequence: countNumber,
    /** 0 is no upper bound. */
    maxSequence: countNumber,
    sinceMs: countNumber,
  })
  .strict();
export type GroupHistoryWindow = z.infer<typeof GroupHistoryWindowSchema>;

export interface GroupHistoryChoice {
  readonly mode: GroupHistoryPolicy["mode"];
  readonly chinese: string;
  readonly english: string;
}

export const groupHistoryChoices: readonly GroupHistoryChoice[] = [
  { mode: "none", chinese: "仅入群后的消息", english: "Only messages after joining" },
  { mode: "all", chinese: "全部历史消息", english: "All previous messages" },
  { mode: "since", chinese: "从指定日期开始", english: "From a specific date" },
];

/** Parsing alone is not enough: it takes the 30th of February for a day in March. */
function isCalendarDate(text: string): boolean {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(text)) return false;
  const time = Date.parse(`${text}T00:00:00Z`);
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text);
}
