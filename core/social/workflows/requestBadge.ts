import type { SessionController } from "../../session/SessionController";
import type { FriendApplicationsRequest } from "../contacts/contacts";

type RequestSession = Pick<
  SessionController,
  "listFriendApplications" | "incomingFriendApplicationStatus"
>;

export interface FriendRequestBadgeState {
  readonly generation: number;
  readonly scopeKey: string;
  readonly keys: readonly string[];
}

const PAGE = 30;
const MAX_PAGES = 4;

/** Names one friend request, so that the user can take it off the list without answering. */
export function friendRequestDismissKey(
  direction: FriendApplicationsRequest["direction"],
  fromUserId: string,
  toUserId: string,
  createdAtMs: number,
): string {
  return `${direction}:${fromUserId}:${toUserId}:${createdAtMs}`;
}

/** The first pending requests to the account; undefined when they are not wanted any more. */
export async function readPendingFriendRequestKeys(
  session: RequestSession,
  isCurrent: () => boolean,
  pause?: () => unknown,
): Promise<string[] | undefined> {
  const seen = new Set<string>();
  const keys: string[] = [];
  let cursor: string | undefined;
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const wait = pause?.();
    if (wait) {
      await wait;
      if (!isCurrent()) return undefined;
    }
    const { items, nextCursor } = await session.listFriendApplications({
      direction: "incoming",
      limit: PAGE,
      ...(cursor !== undefined && { cursor }),
    });
    if (!isCurrent()) return undefined;
    for (const request of items) {
      const pair = JSON.stringify([request.from.userId, request.to.userId]);
      if (seen.has(pair)) continue;
      seen.add(pair);
      // The session knows the answers that the user has just given.
      const status = session.incomingFriendApplicationStatus(request) ?? request.status;
      if (status !== "pending") continue;
      keys.push(
        friendRequestDismissKey(
          "incoming",
          request.from.userId,
          request.to.userId,
          request.createdAtMs,
        ),
      );
    }
    if (nextCursor === undefined || nextCursor === cursor) break;
    cursor = nextCursor;
  }
  return keys;
}

export function visibleFriendRequestCount(
  keys: readonly string[],
  dismissed?: ReadonlySet<string>,
): number {
  return dismissed?.size ? keys.filter((key) => !dismissed.has(key)).length : keys.length;
}

/** Whether a key names a request that came from the person. */
export function isFriendRequestFrom(key: string, userId: string): boolean {
  return key.startsWith(`incoming:${userId}:`);
}

export async function countPendingIncomingFriendRequests(
  session: RequestSession,
  isCurrent: () => boolean = () => true,
  dismissed?: ReadonlySet<string>,
): Promise<number | undefined> {
  const keys = await readPendingFriendRequestKeys(session, isCurrent);
  return keys && isCurrent() ? visibleFriendRequestCount(keys, dismissed) : undefined;
}

/** The previous state itself when nothing changed, so that nothing is drawn again. */
export function updateFriendRequestBadge(
  previous: FriendRequestBadgeState | undefined,
  next: FriendRequestBadgeState,
): FriendRequestBadgeState {
  const isSame =
    previous?.generation === next.generation &&
    previous.scopeKey === next.scopeKey &&
    previous.keys.length === next.keys.length &&
    previous.keys.every((key, index) => key === next.keys[index]);
  return isSame ? previous : next;
}
