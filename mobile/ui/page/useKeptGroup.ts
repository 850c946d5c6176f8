import { useMemo } from "react";
import { readSettled } from "../../../core/social/groupReadRaces";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { nativeProfilePreview } from "../../../core/social/workflows/ProfilePreviewCache";
import { readNativeGroupProfile } from "../../../core/social/workflows/profilePreviews";
import type { ChatPageValue } from "./contracts";
import { useKeptReading } from "./useKeptReading";
import { useStore } from "./useStore";

export interface KeptGroupOptions {
  /** Undefined for a chat with one person, which has no group. */
  readonly groupId: string | undefined;
  readonly isReadable: boolean;
  /** A reading that was begun before the page was there. */
  readonly begun?: () => Promise<GroupDetails | undefined> | undefined;
}

/**
 * A group as it is known to a page that shows what its members may see. It stays while it is read again, and while the
 * connection is away: only a later answer, or word that the account has left, takes its place.
 */
export function useKeptGroup(
  { session, snapshot }: Pick<ChatPageValue, "session" | "snapshot">,
  { groupId, isReadable, begun }: KeptGroupOptions,
) {
  const { generation, groupsRevision, recoveryRevision } = snapshot;
  const { value, failure, busy, reading } = useKeptReading<GroupDetails>({
    key: JSON.stringify([generation, groupId]),
    revision: isReadable && groupId ? `${groupsRevision}:${recoveryRevision}` : undefined,
    read: async () =>
      (await begun?.()) ?? readSettled(() => readNativeGroupProfile(session, groupId ?? "")),
    first: () => (groupId ? nativeProfilePreview(session).groups.get(groupId) : undefined),
  });
  const changes = useMemo(
    () => ({ subscribe: (listener: () => void) => session.subscribe(listener) }),
    [session],
  );
  const hasLeft = useStore(
    changes,
    () => groupId !== undefined && session.snapshot.leftGroupIds?.has(groupId) === true,
  );
  return {
    details: hasLeft && value?.membership === "joined" ? undefined : value,
    hasLeft,
    ...{ failure, busy, refresh: reading.refresh },
  };
}
