import {
  PresenceQuerySchema,
  type PresenceResult,
  type UserPresence,
} from "../../core/api/presenceRecords";
import type { Hub } from "../Hub";
import { accountRoute, type Route, readBody } from "./route";

export const presenceRoutes: Route[] = [
  accountRoute("POST", "/v1/policy/presence", async (request): Promise<PresenceResult> => {
    const { hub, account } = request;
    const { userIds } = await readBody(request, PresenceQuerySchema);
    const items = [...new Set(userIds)].flatMap((id) => presence(hub, account.userID, id) ?? []);
    return { enabled: true, items };
  }),
];

function presence(hub: Hub, own: string, userId: string): UserPresence | undefined {
  const account = hub.account(userId);
  if (!account || hub.tables.block.get(userId, own)) return undefined;
  if (account.preferences.privacy.sharePresence === false) return { userId, status: "recently" };
  if (hub.connections.isInUse(userId)) return { userId, status: "online" };
  const { lastSeenAt = null } = account;
  // The clock was ahead then.
  const isKnown = lastSeenAt !== null && lastSeenAt <= hub.now();
  return { userId, status: "offline", lastSeenAtMs: isKnown ? lastSeenAt : null };
}
