import type { z } from "zod";
import { jsonKey } from "../../lib/jsonKey";
import { CoreError, toCoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import {
  type Contact,
  type ContactPage,
  ContactPageSchema,
  ContactUserIdSchema,
  type FriendApplication,
  type FriendApplicationPage,
  FriendApplicationPageSchema,
  type FriendApplicationsRequest,
  FriendApplicationsRequestSchema,
  FriendLookupInputSchema,
  FriendLookupResultSchema,
  type RequestFriendInput,
  RequestFriendInputSchema,
  type RespondFriendApplicationInput,
  RespondFriendApplicationInputSchema,
} from "../social/contacts/contacts";
import { invalidateContacts } from "./contactsRevision";
import { repeatOvertaken } from "./state/repeatOvertaken";
import type { SessionCore } from "./state/SessionCore";
import { type SessionPageRequest, SessionPageRequestSchema } from "./state/SessionSnapshot";

export async function listFriends(
  core: SessionCore,
  given: SessionPageRequest,
): Promise<ContactPage> {
  const lease = core.requireReady();
  const request = contactInput(SessionPageRequestSchema, given);
  const result = await runContactQuery(core, lease, () => core.im.listFriends(request));
  const page = contactResponse(ContactPageSchema, result);
  if (page.items.length > request.limit) {
    throw new CoreError("INVALID_RESPONSE", "好友列表超过请求的分页大小。");
  }
  return page;
}

/** The friends among the given users; the others are left out. */
export async function lookupFriends(
  core: SessionCore,
  userIds: readonly string[],
): Promise<Contact[]> {
  const lease = core.requireReady();
  const ids = contactInput(FriendLookupInputSchema, userIds);
  if (ids.length === 0) return [];
  // Whoever asks for names makes no reading again by itself: it would say that they could not be read.
  const result = await repeatOvertaken(
    () => core.current.phase === "ready",
    () => runContactQuery(core, lease, () => core.im.lookupFriends(ids)),
  );
  const friends = contactResponse(FriendLookupResultSchema, result);
  if (friends.some((friend) => !ids.includes(friend.userId))) {
    throw new CoreError("INVALID_RESPONSE", "好友资料包含未请求的账号。");
  }
  return friends;
}

/** Callers that ask for the same page at the same time share one read. */
export async function listFriendApplications(
  core: SessionCore,
  given: FriendApplicationsRequest,
): Promise<FriendApplicationPage> {
  const lease = core.requireReady();
  const request = contactInput(FriendApplicationsRequestSchema, given);
  const { direction, limit, cursor = null } = request;
  const { pendingApplicationPages } = core.connection;
  const { contactsRevision } = core.current;
  // A change of contacts or a reconnect makes another key, so an older read is not joined.
  const key = jsonKey(lease.generation, core.readEpoch, contactsRevision, direction, limit, cursor);
  let read = pendingApplicationPages.get(key);
  if (!read) {
    read = runContactQuery(core, lease, () => core.im.listFriendApplications(request));
    pendingApplicationPages.set(key, read);
    const forget = () => pendingApplicationPages.delete(key);
    read.then(forget, forget);
  }
  const result = await read;
  core.scope.assertCurrent(lease);
  const page = contactResponse(FriendApplicationPageSchema, result);
  const own = core.ownOpenImUserId;
  const isOwn = ({ from, to }: FriendApplication) =>
    from.userId !== to.userId && (direction === "incoming" ? to : from).userId === own;
  if (page.items.length > limit || !page.items.every(isOwn)) {
    throw new CoreError("INVALID_RESPONSE", "好友申请不属于当前账号或请求的分页范围。");
  }
  if (direction === "outgoing") return page;
  return { ...page, items: page.items.map((item) => rememberApplication(core, item)) };
}

/** An answer given in this session wins over a service that has not caught up with it. */
function rememberApplication(core: SessionCore, item: FriendApplication): FriendApplication {
  const { incomingApplications } = core.connection;
  const { createdAtMs, status } = item;
  const known = incomingApplications.get(item.from.userId);
  if (known && known.createdAtMs > createdAtMs) return item;
  if (known?.createdAtMs === createdAtMs && status === "pending") {
    return { ...item, status: known.status };
  }
  incomingApplications.set(item.from.userId, { toUserId: item.to.userId, createdAtMs, status });
  return item;
}

export function incomingFriendApplicationStatus(
  core: SessionCore,
  { from, to, createdAtMs }: FriendApplication,
): FriendApplication["status"] | undefined {
  const known = core.connection.incomingApplications.get(from.userId);
  const isSame = known?.createdAtMs === createdAtMs && known.toUserId === to.userId;
  return isSame ? known.status : undefined;
}

export async function requestFriend(core: SessionCore, given: RequestFriendInput): Promise<void> {
  const lease = core.requireReady();
  const input = contactInput(RequestFriendInputSchema, given);
  const userId = contactTarget(core, input.userId);
  await mutateContact(core, lease, userId, () => core.im.requestFriend(input));
}

/** Answers an application that was read in this session. */
export async function respondFriendApplication(
  core: SessionCore,
  given: RespondFriendApplicationInput,
  createdAtMs?: number,
): Promise<void> {
  const lease = core.requireReady();
  const input = contactInput(RespondFriendApplicationInputSchema, given);
  const userId = contactTarget(core, input.fromUserId);
  const { incomingApplications } = core.connection;
  const known = incomingApplications.get(userId);
  if (
    known?.toUserId !== core.ownOpenImUserId ||
    known?.status !== "pending" ||
    (createdAtMs !== undefined && known.createdAtMs !== createdAtMs)
  ) {
    throw new CoreError("INVALID_CONTACT", "请先加载当前账号的待处理好友申请后再操作。");
  }
  const answered = known.createdAtMs;
  await mutateContact(
    core,
    lease,
    userId,
    () => core.im.respondFriendApplication(input),
    () => {
      const latest = incomingApplications.get(userId);
      if (latest?.createdAtMs !== answered || latest.status !== "pending") return;
      latest.status = input.decision === "accept" ? "accepted" : "rejected";
    },
  );
}

export function deleteFriend(core: SessionCore, userId: string): Promise<void> {
  return changeRelationship(core, userId, (id) => core.im.deleteFriend(id));
}

export function addBlockedUser(core: SessionCore, userId: string): Promise<void> {
  return changeRelationship(core, userId, (id) => core.im.addBlockedUser(id));
}

export function removeBlockedUser(core: SessionCore, userId: string): Promise<void> {
  return changeRelationship(core, userId, (id) => core.im.removeBlockedUser(id));
}

async function changeRelationship(
  core: SessionCore,
  userId: string,
  change: (userId: string) => Promise<void>,
): Promise<void> {
  const lease = core.requireReady();
  const id = contactTarget(core, userId);
  await mutateContact(core, lease, id, () => change(id));
}

/** One change at a time for each user, also while the caller of the last one no longer waits. */
async function mutateContact(
  core: SessionCore,
  lease: SessionLease,
  userId: string,
  change: () => Promise<unknown>,
  acknowledged?: () => void,
): Promise<void> {
  const { pendingContactMutations } = core.connection;
  const earlier = pendingContactMutations.get(userId);
  if (earlier) {
    throw new CoreError(
      "INVALID_CONTACT",
      earlier.uncertain
        ? "上次操作的结果尚未确认，请等待通讯服务返回后再操作此用户。"
        : "正在更新此用户的关系，请等待当前操作完成。",
    );
  }
  const task = (async () => {
    await null;
    core.assertReady(lease);
    if ((await change()) !== undefined) {
      throw new CoreError("INVALID_RESPONSE", "联系人操作的确认格式不正确。");
    }
    core.scope.assertCurrent(lease);
    acknowledged?.();
    invalidateContacts(core, lease);
  })();
  const entry = { lease, uncertain: false };
  pendingContactMutations.set(userId, entry);
  const forget = () => {
    if (pendingContactMutations.get(userId) === entry) pendingContactMutations.delete(userId);
  };
  task.then(forget, forget);
  try {
    await core.wait(lease, task);
  } catch (failure) {
    const error = toCoreError(failure);
    if (error.code !== "REQUEST_TIMEOUT") throw error;
    if (pendingContactMutations.get(userId) === entry) entry.uncertain = true;
    throw new CoreError(
      "REQUEST_TIMEOUT",
      "联系人操作超时，结果尚未确认，请等待通讯服务返回结果。",
      error,
    );
  }
}

function contactTarget(core: SessionCore, userId: string): string {
  const id = contactInput(ContactUserIdSchema, userId);
  if (id === core.ownOpenImUserId) {
    throw new CoreError("INVALID_CONTACT", "不能对自己的账号执行此联系人操作。");
  }
  return id;
}

function contactInput<Output>(schema: z.ZodType<Output, z.ZodTypeDef, unknown>, value: unknown) {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  throw new CoreError("INVALID_CONTACT", "联系人操作的输入不正确，请检查后重试。");
}

function contactResponse<Output>(
  schema: z.ZodType<Output, z.ZodTypeDef, unknown>,
  value: unknown,
): Output {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  throw new CoreError("INVALID_RESPONSE", "服务器返回的联系人信息格式不正确。");
}

async function runContactQuery<Result>(
  core: SessionCore,
  lease: SessionLease,
  read: () => Promise<Result>,
): Promise<Result> {
  try {
    return await core.runRead(lease, read);
  } catch (failure) {
    throw toCoreError(failure);
  }
}
