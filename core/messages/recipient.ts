import { z } from "zod";
import { idText } from "../kernel/fields";

/** The chat that a message, a conversation or a request names: one peer, or a group. */
export const ImRecipientSchema = z.object({ kind: z.enum(["user", "group"]), id: idText }).strict();
export type ImRecipient = z.infer<typeof ImRecipientSchema>;

export function sameRecipient(a: ImRecipient, b: ImRecipient): boolean {
  return a.kind === b.kind && a.id === b.id;
}
