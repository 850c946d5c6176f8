import { z } from "zod";
import { boundedText, countNumber } from "../../kernel/fields";
import type { ChatMessage } from "../chatMessage";
import { type ImRecipient, ImRecipientSchema } from "../recipient";

/** One row of the session's list of chats. Rows are never edited; a change makes a new row. */
export interface ConversationSummary {
  readonly id: string;
  readonly title: string;
  readonly unreadCount: number;
  readonly recipient: ImRecipient;
  /** The latest message this account may see. */
  readonly latestMessage?: ChatMessage | undefined;
  readonly isPinned?: boolean | undefined;
  readonly notificationsMuted?: boolean | undefined;
  readonly historyCleared?: boolean | undefined;
  readonly hasLeftGroup?: boolean | undefined;
  readonly clearedThroughSequence?: number | undefined;
}

export const ConversationIdSchema = boundedText(1, 512);

/** The latest message is checked by the message model when a row is merged. */
export const ConversationSummarySchema = z.object({
  id: ConversationIdSchema,
  title: boundedText(0, 256),
  unreadCount: countNumber,
  recipient: ImRecipientSchema,
  latestMessage: z.unknown().optional(),
  isPinned: z.boolean().optional(),
  notificationsMuted: z.boolean().optional(),
  historyCleared: z.boolean().optional(),
  hasLeftGroup: z.boolean().optional(),
  clearedThroughSequence: countNumber.optional(),
});
