import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { FriendApplication } from "../social/contacts/contacts";
import { createReadySession, text } from "./testing/account";

const person = (userId: string) => ({ userId, displayName: userId });
const application = (fields: Partial<FriendApplication> = {}): FriendApplication => ({
  from: person("ann"),
  to: person("me"),
  createdAtMs: 5000,
  status: "pending",
  ...fields,
});
const incoming = { direction: "incoming", limit: 20 } as const;

describe("contacts", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it("are looked up by id, without strangers", async () => {
    const { im, session } = await createReadySession();
    im.friends.push(person("ann"), person("bob"));
    expect(await session.lookupFriends(["bob", "eve"])).toEqual([person("bob")]);
    im.lookupFriends = () => Promise.reject(new Error("asked"));
    expect(await session.lookupFriends([])).toEqual([]);
    await expect(session.lookupFriends(["ann", "ann"])).rejects.toMatchObject({
      code: "INVALID_CONTACT",
    });
    im.lookupFriends = async () => [person("eve")];
    await expect(session.lookupFriends(["ann"])).rejects.toMatchObject({
      message: "好友资料包含未请求的账号。",
    });
  });

  it("are found although a message is deleted meanwhile", async () => {
    const { im, session } = await createReadySession();
    im.friends.push(person("ann"));
    im.receive(text());
    const friends = session.lookupFriends(["ann"]);
    const messages = [{ conversationId: "chat-peer", clientMsgId: "m1" }];
    im.emit({ type: "messages-deleted", messages });
    expect(await friends).toEqual([person("ann")]);
  });

  it("share one read of the same page of requests, until contacts change", async () => {
    const { im, session } = await createReadySession();
    const read = vi.spyOn(im, "listFriendApplications");
    await Promise.all([
      session.listFriendApplications(incoming),
      session.listFriendApplications(incoming),
    ]);
    expect(read).toHaveBeenCalledTimes(1);
    const older = session.listFriendApplications(incoming);
    im.emit({ type: "contacts-changed" });
    await Promise.all([older, session.listFriendApplications(incoming)]);
    expect(read).toHaveBeenCalledTimes(3);
  });

  it("keep the answer to a request while the service still calls it pending", async () => {
    const { im, session } = await createReadySession();
    im.applications.push(application());
    const answer = { fromUserId: "ann", decision: "accept" } as const;
    await expect(session.respondFriendApplication(answer)).rejects.toMatchObject({
      message: "请先加载当前账号的待处理好友申请后再操作。",
    });
    await session.listFriendApplications(incoming);
    await session.respondFriendApplication(answer, 5000);
    expect(session.snapshot.contactsRevision).toBe(1);
    expect(session.incomingFriendApplicationStatus(application())).toBe("accepted");
    const { items } = await session.listFriendApplications(incoming);
    expect(items).toMatchObject([{ status: "accepted" }]);
    im.applications[0] = application({ createdAtMs: 6000 });
    expect((await session.listFriendApplications(incoming)).items).toMatchObject([
      { status: "pending" },
    ]);
  });

  it("refuse a page of somebody else's requests", async () => {
    const { im, session } = await createReadySession();
    im.listFriendApplications = async () => ({ items: [application({ to: person("eve") })] });
    await expect(session.listFriendApplications(incoming)).rejects.toMatchObject({
      message: "好友申请不属于当前账号或请求的分页范围。",
    });
  });

  it("lock a user whose change has no answer yet, and take the late answer in", async () => {
    const { im, session } = await createReadySession();
    let answer = () => {};
    im.addBlockedUser = () =>
      new Promise((resolve) => {
        answer = resolve;
      });
    const blocked = expect(session.addBlockedUser("ann")).rejects.toMatchObject({
      message: "联系人操作超时，结果尚未确认，请等待通讯服务返回结果。",
    });
    await vi.advanceTimersByTimeAsync(15_000);
    await blocked;
    await expect(session.deleteFriend("ann")).rejects.toMatchObject({
      message: "上次操作的结果尚未确认，请等待通讯服务返回后再操作此用户。",
    });
    await session.deleteFriend("bob");
    answer();
    await vi.advanceTimersByTimeAsync(0);
    expect(session.snapshot.contactsRevision).toBe(2);
    await session.deleteFriend("ann");
    await expect(session.deleteFriend("me")).rejects.toMatchObject({
      message: "不能对自己的账号执行此联系人操作。",
    });
  });
});
