import { type ProfileInput, ProfileInputSchema } from "../../api/accountRecords";
import type { User } from "../../kernel/signInRecords";

/** Whether the profile form holds something worth saving. */
export function profileHasChanges(
  input: ProfileInput,
  user: Pick<User, "username" | "displayName">,
): boolean {
  const profile = ProfileInputSchema.safeParse(input).data;
  if (!profile) return false;
  return profile.username !== user.username || profile.displayName !== user.displayName;
}
