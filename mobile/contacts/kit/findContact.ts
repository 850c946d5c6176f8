import type { ApiClient } from "../../../core/api/contract";
import type { User } from "../../../core/kernel/signInRecords";
import type { PeerRelationship } from "../../../core/social/contacts/contacts";
import type { FriendRequestDraft, ProductRoute } from "../../ui/page/contracts";

type AddContactRoute = Extract<ProductRoute, { kind: "add-contact" }>;
type ContactMatchRoute = Extract<ProductRoute, { kind: "contact-match" }>;

const NO_RELATIONSHIP: PeerRelationship = { isFriend: false, isBlocked: false };

/** Looks an account up for the page that shows it; undefined when the name now belongs to somebody else. */
export async function findContact(
  api: Pick<ApiClient, "findUser" | "getPeerRelationship">,
  own: User,
  route: AddContactRoute,
  username: string,
  signal: AbortSignal,
): Promise<ContactMatchRoute | undefined> {
  const user = await api.findUser(username, signal);
  const { expectedUserId } = route;
  const isExpected =
    expectedUserId !== undefined && username.toLowerCase() === route.username?.toLowerCase();
  if (isExpected && user.id !== expectedUserId) return undefined;
  const relationship =
    user.id === own.id ? NO_RELATIONSHIP : await api.getPeerRelationship(user.openImUserId, signal);
  return { kind: "contact-match", user, relationship, draft: draftFor(user, route.draft) };
}

/** What was written to the same account before is still there. */
function draftFor({ id }: User, earlier: FriendRequestDraft | undefined): FriendRequestDraft {
  return earlier?.userId === id ? earlier : { userId: id, message: "", sent: false };
}
