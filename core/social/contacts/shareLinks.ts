import { z } from "zod";
import { trimmedText, uuid } from "../../kernel/fields";
import { readAppLink, writeAppLink } from "./appLinks";
import { LookupUserIdSchema } from "./contacts";
import { type GroupInvitation, parseGroupInvitation } from "./groupInvitationLink";

/** A contact that is handed on to another chat, as a link in a text message. */
export const ContactShareSchema = z
  .object({ instanceId: uuid, userId: LookupUserIdSchema, displayName: trimmedText(1, 256) })
  .strict();
export type ContactShare = z.infer<typeof ContactShareSchema>;

/** A text message that is drawn as a card. */
export type MessageCard = ContactShare | GroupInvitation;

export function contactShareLink(card: ContactShare): string {
  const { instanceId, userId, displayName } = ContactShareSchema.parse(card);
  const link = writeAppLink("contact", { instance: instanceId, user: userId, name: displayName });
  if (!link) throw new Error("Contact share link is too long");
  return link;
}

export function parseContactShare(text: string): ContactShare | undefined {
  const fields = readAppLink("contact", text, ["instance", "user", "name"]);
  if (!fields) return undefined;
  return ContactShareSchema.safeParse({
    instanceId: fields.instance,
    userId: fields.user,
    displayName: fields.name,
  }).data;
}

export function parseMessageCard(text: string): MessageCard | undefined {
  if (!text.startsWith("velmar-chat://")) return undefined;
  return parseGroupInvitation(text) ?? parseContactShare(text);
}

/** One line for a card; `choose` picks the text of the interface language. */
export function messageCardLabel(
  card: MessageCard,
  choose: (zh: string, en: string) => string,
): string {
  return "userId" in card
    ? `${choose("联系人名片", "Contact card")} · ${card.displayName}`
    : `${choose("群组邀请", "Group invitation")} · ${card.name}`;
}
