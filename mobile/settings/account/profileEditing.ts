import { type AccountProfile, ProfileInputSchema } from "../../../core/api/accountRecords";
import { toldRefusal } from "../../../core/kernel/CoreError";
import type { User } from "../../../core/kernel/signInRecords";
import { profileHasChanges } from "../../../core/messages/presence/profileChanges";

/** A change that was sent and whose outcome is not known. */
export type UnconfirmedChange = "avatar" | "profile";

/** The display name that the field shows after the profile was read. */
export function displayNameAfterRead(
  typed: string,
  known: AccountProfile,
  read: AccountProfile,
  unconfirmed: UnconfirmedChange | undefined,
): string {
  const isOwnEdit = typed !== known.user.displayName;
  // Only the photo was in doubt: what was typed meanwhile has nothing to do with it.
  if (unconfirmed === "avatar" && !read.pending && isOwnEdit) return typed;
  return (read.pending ?? read.user).displayName;
}

export function canSaveProfile(
  input: { readonly username: string; readonly displayName: string },
  user: User,
  known: AccountProfile,
): boolean {
  if (!ProfileInputSchema.safeParse(input).success) return false;
  return known.pending !== undefined || profileHasChanges(input, user);
}

/** The server said no: the profile is as it was. An earlier change that it is still making may alter it, though. */
export function isProfileRefusal(failure: unknown): boolean {
  const refusal = toldRefusal(failure);
  return refusal !== undefined && !refusal.serverCode?.startsWith("PROFILE_UPDATE_");
}
