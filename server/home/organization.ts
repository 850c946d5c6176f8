import { CoreError } from "../../core/kernel/CoreError";
import { applyChatOrganizationChange } from "../../core/messages/chats/chatOrganization";
import {
  type ChatOrganization,
  ChatOrganizationMutationSchema,
} from "../../core/messages/organizationRecords";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { keepReceipt } from "../receipts";
import { sha256 } from "../secrets";
import { takeShare } from "./accounts";
import { accountRoute, type Route, readBody } from "./route";

const EMPTY: ChatOrganization = { revision: 0, folders: [], notes: [] };

/** A hundred full folders with icons. Each change reads and writes all of it, and nobody else is served meanwhile. */
const MAX_LENGTH = 5_000_000;

interface Receipt {
  appliedRevision: number;
  changeHash: string;
}

export const organizationRoutes: Route[] = [
  accountRoute("GET", "/v1/chat-organization", ({ hub, account }) =>
    organizationOf(hub, account.userID),
  ),
  accountRoute("POST", "/v1/chat-organization", async (request) => {
    const { hub, account } = request;
    const mutation = await readBody(request, ChatOrganizationMutationSchema);
    const { requestId, expectedRevision, change } = mutation;
    const changeHash = sha256(JSON.stringify([expectedRevision, change]));
    const key = `organization ${requestId}`;
    const current = organizationOf(hub, account.userID);
    const earlier = hub.tables.receipt.get(account.userID, key)?.answer as Receipt | undefined;
    if (earlier) {
      if (earlier.changeHash !== changeHash) {
        throw new HomeError(409, "CHAT_ORGANIZATION_REQUEST_REUSED");
      }
      const { appliedRevision } = earlier;
      return { organization: current, appliedRevision, replayed: true };
    }
    if (current.revision !== expectedRevision) {
      throw new HomeError(409, "CHAT_ORGANIZATION_CONFLICT");
    }
    takeShare(hub, account.userID, JSON.stringify(change).length);
    const organization = changed(current, change);
    const isFull = JSON.stringify(organization).length > MAX_LENGTH;
    if (isFull && change.type !== "delete-folder") {
      throw new HomeError(409, "CHAT_ORGANIZATION_LIMIT_EXCEEDED");
    }
    const appliedRevision = organization.revision;
    const answer: Receipt = { appliedRevision, changeHash };
    hub.store.put("organization", account.userID, "", organization);
    keepReceipt(hub, account.userID, key, answer);
    return { organization, appliedRevision, replayed: false };
  }),
];

function organizationOf(hub: Hub, own: string): ChatOrganization {
  const row = hub.tables.organization.get(own);
  if (!row) return EMPTY;
  const { order: _, ...organization } = row;
  return organization;
}

function changed(
  current: ChatOrganization,
  change: Parameters<typeof applyChatOrganizationChange>[1],
): ChatOrganization {
  try {
    return applyChatOrganizationChange(current, change);
  } catch (error) {
    if (error instanceof CoreError) throw new HomeError(409, error.code);
    throw error;
  }
}
