import { useMemo } from "react";
import { readSettled } from "../../../core/social/groupReadRaces";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { nativeProfilePreview } from "../../../core/social/workflows/ProfilePreviewCache";
import { readNativeGroupProfile } from "../../../core/social/workflows/profilePreviews";
import type { ChatPageValue } from "./contracts";
import { useKeptReading } from "./useKeptReading";
import { useStore } from "./useStore";

type Page = Pick<ChatPageValue, "session" | "snapshot">;

export interface KeptGroupOptions {
  /** Without one nothing is read: a chat with one person has no group. */
  readonly groupId: string | undefined;
  readonly isReadable: boolean;
  /** A reading that was begun before the page was there. */
  readonly begun?: () => Promise<GroupDetails | undefined> | undefined;
}

/** A group as it is known to a page. Every event of any group has it read again. */
export function useKeptGroup(
  { session, snapshot }: Page,
  { groupId, isReadable, begun }: KeptGroupOptions,
) {
  const { scope, generation, groupsRevision, recoveryRevision } = snapshot;
  return useKeptReading<GroupDetails>({
    key: JSON.stringify([scope?.scopeKey ?? null, generation, groupId ?? null]),
    revision: isReadable && groupId ? `${groupsRevision}:${recoveryRevision}` : undefined,
    read: async () =>
      (await begun?.()) ?? readSettled(() => readNativeGroupProfile(session, groupId ?? "")),
    first: () => (groupId ? nativeProfilePreview(session).groups.get(groupId) : undefined),
  });
}

/**
 * The same for a page that shows what only members may see. The last known rights hold while the group is read again,
 * and while the connection is away: a later answer ends them, or word that the account has left.
 */
export function useMemberGroup(page: Page, options: KeptGroupOptions) {
  const { groupId } = options;
  const { session } = page;
  const { value, ...group } = useKeptGroup(page, options);
  const changes = useMemo(
    () => ({ subscribe: (listener: () => void) => session.subscribe(listener) }),
    [session],
  );
  const hasLeft = useStore(
    changes,
    () => groupId !== undefined && session.snapshot.leftGroupIds?.has(groupId) === true,
  );
  const details = hasLeft && value?.membership === "joined" ? undefined : value;
  return { ...group, details, hasLeft };
}
