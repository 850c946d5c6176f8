import { ContactSchema } from "../social/contacts";

const MAX_NAME = 256;

/** How a person of the messaging service is shown: by the nickname, or by the id without one. */
export function shownName(nickname: string, userId: string): string {
  return nickname.trim().slice(0, MAX_NAME).trim() || userId;
}

/** People write their own face address: one that leads nowhere costs the picture, not the record. */
export function shownAvatar(faceUrl: string): { avatarUrl?: string } {
  const avatarUrl = ContactSchema.shape.avatarUrl.safeParse(faceUrl.trim()).data;
  return avatarUrl ? { avatarUrl } : {};
}
