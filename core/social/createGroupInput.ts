import { z } from "zod";
import { areDistinct, newName, trimmedText, uuid } from "../kernel/fields";
import { ContactUserIdSchema } from "./contacts/contacts";

/** The most members chosen when a group is created. */
export const MAX_INITIAL_GROUP_FRIENDS = 1000;

const initialMembers = z.array(ContactUserIdSchema).min(1).max(MAX_INITIAL_GROUP_FRIENDS);

export const CreateGroupInputSchema = z
  .object({
    /** The same on every retry of one creation, so that it makes one group. */
    clientRequestId: uuid,
    name: newName(128),
    /** Without the creator. */
    memberUserIds: initialMembers,
    numberFormat: z.literal("short").optional(),
  })
  .strict()
  .refine(({ memberUserIds }) => areDistinct(memberUserIds, (id) => id), {
    message: "Duplicate initial group member",
  });
export type CreateGroupInput = z.infer<typeof CreateGroupInputSchema>;

/** Kept with the group, as proof of which creation made it. The order of the keys is the order written. */
export const GroupCreationBindingSchema = z
  .object({
    schemaVersion: z.literal(1),
    kind: z.literal("velmar.group.create"),
    instanceId: uuid,
    ownerUserId: ContactUserIdSchema,
    clientRequestId: uuid,
    name: trimmedText(1, 128),
    memberUserIds: initialMembers,
  })
  .strict();
export type GroupCreationBinding = z.infer<typeof GroupCreationBindingSchema>;

/** The id that a creation gives its group; "short" asks for one that people can read out. */
export function groupIdForCreation(
  clientRequestId: string,
  numberFormat?: CreateGroupInput["numberFormat"],
): string {
  const id = uuid.parse(clientRequestId);
  return `velmar_${numberFormat === "short" ? shortNumber(id) : id}`;
}

const CROCKFORD = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";

/** The id that somebody has typed or pasted. Of a short one neither the case nor blanks matter. */
export function typedGroupId(text: string): string {
  const [, short] = /^velmar_((?:\w{4}-){3}\w{4})$/i.exec(text.replace(/\s/g, "")) ?? [];
  return short ? `velmar_${short.toUpperCase()}` : text.trim();
}

/** Twenty of the digits as four groups of four letters, five bits a letter. */
function shortNumber(id: string): string {
  const digits = id.replaceAll("-", "");
  const kept = digits.slice(0, 12) + digits.slice(-8);
  return [0, 5, 10, 15]
    .map((start) => {
      const bits = Number.parseInt(kept.slice(start, start + 5), 16);
      return [15, 10, 5, 0].map((shift) => CROCKFORD[(bits >> shift) & 31]).join("");
    })
    .join("-");
}
