import { z } from "zod";
import { idText, timeMs } from "../kernel/fields";
import { conversationIdText, scopeKeyText, senderNameText, sequenceNumber } from "./messageFields";

const MAX_QUOTE_LENGTH = 512;

const identityFields = {
  scopeKey: scopeKeyText,
  conversationId: conversationIdText,
  clientMsgId: idText,
  serverMsgId: idText.optional(),
  sequence: sequenceNumber.optional(),
  senderId: idText,
  senderName: senderNameText.optional(),
  sentAtMs: timeMs.optional(),
};

/** The quoted message inside a text message. */
export const ReplyReferenceSchema = z.discriminatedUnion("state", [
  z
    .object({
      ...identityFields,
      state: z.literal("available"),
      text: z.string().min(1).max(MAX_QUOTE_LENGTH),
    })
    .strict(),
  z.object({ ...identityFields, state: z.literal("revoked") }).strict(),
  z.object({ ...identityFields, state: z.literal("unavailable") }).strict(),
]);
export type ReplyReference = z.infer<typeof ReplyReferenceSchema>;
export type AvailableReplyReference = Extract<ReplyReference, { state: "available" }>;

/** What names a message: the message itself has these fields, and so has a quote of it. */
export type ReplyIdentity = Omit<Extract<ReplyReference, { state: "revoked" }>, "state">;

export function replyIdentity(reply: ReplyReference): ReplyIdentity {
  const { state: _state, ...identity } = reply;
  if ("text" in identity) delete (identity as { text?: string }).text;
  return identity;
}

export function sameReplyIdentity(a: ReplyIdentity, b: ReplyIdentity): boolean {
  return (
    a.scopeKey === b.scopeKey &&
    a.conversationId === b.conversationId &&
    a.clientMsgId === b.clientMsgId &&
    a.senderId === b.senderId &&
    (!a.serverMsgId || !b.serverMsgId || a.serverMsgId === b.serverMsgId) &&
    (!a.sequence || !b.sequence || a.sequence === b.sequence) &&
    (a.sentAtMs === undefined || b.sentAtMs === undefined || a.sentAtMs === b.sentAtMs)
  );
}

export function sameReplyReference(
  a: ReplyReference | undefined,
  b: ReplyReference | undefined,
): boolean {
  if (!a || !b) return a === b;
  if (!sameReplyIdentity(a, b)) return false;
  if (a.state === "available" && b.state === "available") return a.text === b.text;
  return a.state === b.state;
}

/**
 * Whether the service's copy of a sent quote is of the message that was quoted. That may have been edited on the way,
 * or be out of sight.
 */
export function confirmsReply(
  confirmed: ReplyReference | undefined,
  sent: ReplyReference | undefined,
): boolean {
  if (!confirmed || !sent) return confirmed === sent;
  if (!sameReplyIdentity(confirmed, sent)) return false;
  if (confirmed.state === sent.state) return true;
  return confirmed.state === "unavailable" && sent.state === "available";
}

/** The start of a text that fits a quote; a surrogate pair is never split. */
export function quotedText(text: string): string {
  const last = text.charCodeAt(MAX_QUOTE_LENGTH - 1);
  const next = text.charCodeAt(MAX_QUOTE_LENGTH);
  const splitsPair = last >= 0xd800 && last <= 0xdbff && next >= 0xdc00 && next <= 0xdfff;
  return text.slice(0, splitsPair ? MAX_QUOTE_LENGTH - 1 : MAX_QUOTE_LENGTH);
}
