import { ContactSchema } from "../social/contacts/contacts";

const MAX_NAME = 256;

/**
 * How a person or group of the messaging service is shown: by its name, or by the id without one. Others
 * choose these names: one that is too long is cut, so that it spoils no list.
 */
export function shownName(name: string, id: string): string {
  return name.trim().slice(0, MAX_NAME).trim() || id;
}

/** People write their own face address: one that leads nowhere costs the picture, not the record. */
export function shownAvatar(faceUrl: string): { avatarUrl?: string } {
  const avatarUrl = ContactSchema.shape.avatarUrl.safeParse(faceUrl.trim()).data;
  return avatarUrl ? { avatarUrl } : {};
}
