import {
  contactPage,
  contactPagination,
  contactTarget,
  parseFriend,
  parseFriendApplication,
} from "../../../core/openim/friendRecords";
import type { SessionPageRequest } from "../../../core/session/state/SessionSnapshot";
import {
  type Contact,
  type ContactPage,
  type FriendApplicationPage,
  type FriendApplicationsRequest,
  FriendApplicationsRequestSchema,
  FriendLookupInputSchema,
  FriendLookupResultSchema,
  type RequestFriendInput,
  RequestFriendInputSchema,
  type RespondFriendApplicationInput,
  RespondFriendApplicationInputSchema,
} from "../../../core/social/contacts/contacts";
import type { AdapterCore } from "../state/AdapterCore";
import { contactRequest } from "../state/libraryRequest";

export async function listFriends(
  core: AdapterCore,
  request: SessionPageRequest,
): Promise<ContactPage> {
  const page = contactPagination(request);
  const { imUserId } = core.requireSession();
  const friends = await contactRequest(core, "read", (sdk) =>
    sdk.getFriendListPage({ ...page, filterBlack: false }),
  );
  return contactPage(friends, page, (raw) => parseFriend(raw, imUserId));
}

/** People who are no friends are missing from the answer. */
export async function lookupFriends(core: AdapterCore, ids: string[]): Promise<Contact[]> {
  const userIDList = FriendLookupInputSchema.parse(ids);
  const { imUserId } = core.requireSession();
  if (userIDList.length === 0) return [];
  const found = await contactRequest(core, "read", (sdk) =>
    sdk.getSpecifiedFriendsInfo({ userIDList, filterBlack: false }),
  );
  const list: unknown = found ?? [];
  if (!Array.isArray(list) || list.length > userIDList.length) {
    throw new Error("指定好友查询结果无效。");
  }
  const friends = FriendLookupResultSchema.parse(list.map((raw) => parseFriend(raw, imUserId)));
  if (friends.some((friend) => !userIDList.includes(friend.userId))) {
    throw new Error("好友查询返回了未请求的账号。");
  }
  return friends;
}

export async function listFriendApplications(
  core: AdapterCore,
  input: FriendApplicationsRequest,
): Promise<FriendApplicationPage> {
  const request = FriendApplicationsRequestSchema.parse(input);
  const page = contactPagination(request, true);
  const { imUserId } = core.requireSession();
  const { direction } = request;
  const applications = await contactRequest(core, "read", (sdk) =>
    direction === "incoming"
      ? sdk.getFriendApplicationListAsRecipient({ ...page, handleResults: [] })
      : sdk.getFriendApplicationListAsApplicant(page),
  );
  return contactPage(applications, page, (raw) => parseFriendApplication(raw, imUserId, direction));
}

export async function requestFriend(core: AdapterCore, input: RequestFriendInput): Promise<void> {
  const { userId, message } = RequestFriendInputSchema.parse(input);
  const toUserID = ownTarget(core, userId);
  await contactRequest(core, "change", (sdk) => sdk.addFriend({ toUserID, reqMsg: message }));
}

export async function respondFriendApplication(
  core: AdapterCore,
  input: RespondFriendApplicationInput,
): Promise<void> {
  const { fromUserId, decision, message } = RespondFriendApplicationInputSchema.parse(input);
  const answer = { toUserID: ownTarget(core, fromUserId), handleMsg: message ?? "" };
  await contactRequest(core, "change", (sdk) =>
    decision === "accept"
      ? sdk.acceptFriendApplication(answer)
      : sdk.refuseFriendApplication(answer),
  );
}

export async function deleteFriend(core: AdapterCore, userId: string): Promise<void> {
  const target = ownTarget(core, userId);
  await contactRequest(core, "change", (sdk) => sdk.deleteFriend(target));
}

export async function addBlockedUser(core: AdapterCore, userId: string): Promise<void> {
  const toUserID = ownTarget(core, userId);
  await contactRequest(core, "change", (sdk) => sdk.addBlack({ toUserID, ex: "" }));
}

export async function removeBlockedUser(core: AdapterCore, userId: string): Promise<void> {
  const target = ownTarget(core, userId);
  await contactRequest(core, "change", (sdk) => sdk.removeBlack(target));
}

function ownTarget(core: AdapterCore, userId: string): string {
  return contactTarget(userId, core.requireSession().imUserId);
}
