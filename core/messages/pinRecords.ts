import { z } from "zod";
import { boundedText, idText, positiveNumber, uuid } from "../kernel/fields";
import { type ChatMessage, hasContent } from "./chatMessage";
import { conversationIdText } from "./messageFields";
import { ImRecipientSchema } from "./recipient";

/** Most sequence numbers that one message window spans. */
export const MAX_WINDOW_SEQUENCES = 40;

export const PinConversationSchema = z
  .object({ conversationId: conversationIdText, recipient: ImRecipientSchema })
  .strict();
export type PinConversation = z.infer<typeof PinConversationSchema>;

/** Only a message that the server knows can be pinned, so every id is required. */
export const PinMessageReferenceSchema = z
  .object({ clientMsgId: idText, serverMsgId: idText, sequence: positiveNumber })
  .strict();
export type PinMessageReference = z.infer<typeof PinMessageReferenceSchema>;

const visibility = z.enum(["personal", "shared"]);

export const SetMessagePinSchema = PinConversationSchema.extend({
  message: PinMessageReferenceSchema,
  visibility,
}).strict();
export type SetMessagePin = z.infer<typeof SetMessagePinSchema>;

export const RemoveMessagePinSchema = PinConversationSchema.extend({ id: uuid }).strict();
export type RemoveMessagePin = z.infer<typeof RemoveMessagePinSchema>;

export const MessagePinSchema = PinMessageReferenceSchema.extend({
  id: uuid,
  visibility,
  pinnedBy: idText,
  pinnedAtMs: positiveNumber,
  preview: boundedText(0, 256),
  available: z.boolean(),
}).strict();
export type MessagePin = z.infer<typeof MessagePinSchema>;

export const MessagePinsSchema = z
  .object({ items: z.array(MessagePinSchema).max(100), canManageShared: z.boolean() })
  .strict();
export type MessagePins = z.infer<typeof MessagePinsSchema>;

/** A stretch of one conversation's history by sequence number, both ends included. */
export const MessageWindowRequestSchema = PinConversationSchema.extend({
  begin: positiveNumber,
  end: positiveNumber,
  target: PinMessageReferenceSchema.optional(),
})
  .strict()
  .refine(({ begin, end }) => end >= begin && end - begin < MAX_WINDOW_SEQUENCES, {
    message: "消息窗口最多40条。",
  });
export type MessageWindowRequest = z.infer<typeof MessageWindowRequestSchema>;

export function pinnableMessage(message: ChatMessage): boolean {
  return (
    message.status === "server-confirmed" &&
    Boolean(message.serverMsgId) &&
    Boolean(message.sequence) &&
    hasContent(message)
  );
}
