import { z } from "zod";
import type { CoreError } from "../../kernel/CoreError";
import { groupId, positiveNumber, trimmedText, uuid } from "../../kernel/fields";
import { readAppLink, writeAppLink } from "./appLinks";

/** Leads to one generation of a group: a later group with the same id is another one. */
export const GroupInvitationSchema = z
  .object({
    instanceId: uuid,
    groupId,
    groupCreatedAtMs: positiveNumber,
    name: trimmedText(1, 256),
    /** How the chat that receives it draws it. */
    presentation: z.enum(["link", "qr"]),
  })
  .strict();
export type GroupInvitation = z.infer<typeof GroupInvitationSchema>;

/** How the sending of an invitation into one chat ended. */
export type InvitationShareResult =
  | { readonly status: "confirmed"; readonly conversationId: string }
  /** It may have arrived. */
  | { readonly status: "unconfirmed"; readonly conversationId: string }
  | { readonly status: "rejected"; readonly conversationId: string; readonly error: CoreError };

export function groupInvitationLink(invitation: GroupInvitation): string {
  const clean = GroupInvitationSchema.parse(invitation);
  const link = writeAppLink("group", {
    instance: clean.instanceId,
    group: clean.groupId,
    generation: String(clean.groupCreatedAtMs),
    name: clean.name,
    view: clean.presentation,
  });
  if (!link) throw new Error("Group invitation is too long");
  return link;
}

export function parseGroupInvitation(text: string): GroupInvitation | undefined {
  const fields = readAppLink("group", text, ["instance", "group", "generation", "name", "view"]);
  if (!fields) return undefined;
  return GroupInvitationSchema.safeParse({
    instanceId: fields.instance,
    groupId: fields.group,
    groupCreatedAtMs: Number(fields.generation),
    name: fields.name,
    presentation: fields.view,
  }).data;
}
