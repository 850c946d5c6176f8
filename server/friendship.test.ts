import { afterEach, beforeEach, expect, test } from "vitest";
import { createTestService, type TestService, type TestUser } from "../e2e/testService";

let service: TestService;
let ann: TestUser;
let ben: TestUser;
/** Added to the server's clock. */
let later = 0;

beforeEach(async () => {
  later = 0;
  service = createTestService({ now: () => Date.now() + later });
  ann = await service.user("Ann");
  ben = await service.user("Ben");
});
afterEach(() => service.close());

const everyone = { offset: 0, count: 10, filterBlack: false };
const ask = (from: TestUser, to: TestUser) => from.im.addFriend({ toUserID: to.id, reqMsg: "" });
const accept = (own: TestUser, from: TestUser) =>
  own.im.acceptFriendApplication({ toUserID: from.id, handleMsg: "" });
const friendsOf = async ({ im }: TestUser) =>
  (await im.getFriendListPage(everyone)).map(({ userID }) => userID);

test("whoever was removed as a friend does not come back by an old request", async () => {
  await ask(ann, ben);
  await ask(ben, ann);
  await accept(ann, ben);
  const [request] = await ben.im.getFriendApplicationListAsRecipient({
    offset: 0,
    count: 10,
    handleResults: [],
  });
  expect(request?.handleResult).toBe(1);
  await ann.im.deleteFriend(ben.id);
  await expect(accept(ben, ann)).rejects.toMatchObject({ code: 1001 });
  expect([await friendsOf(ann), await friendsOf(ben)]).toEqual([[], []]);
  await ask(ben, ann);
  await accept(ann, ben);
  expect(await friendsOf(ben)).toEqual([ann.id]);
});

test("a blocked person can't accept", async () => {
  await ask(ann, ben);
  await ann.im.addBlack({ toUserID: ben.id, ex: "" });
  await expect(accept(ben, ann)).rejects.toMatchObject({ code: 1002 });
  await ann.im.removeBlack(ben.id);
  await accept(ben, ann);
  expect(await friendsOf(ann)).toEqual([ben.id]);
});

test("both sides know that a friendship has ended, and may begin another", async () => {
  await service.befriend(ann, ben);
  await ann.im.deleteFriend(ben.id);
  expect((await ben.next("OnFriendDeleted")).payload).toMatchObject({ userID: ann.id });
  expect(await friendsOf(ben)).toEqual([]);
  await service.befriend(ben, ann);
  expect([await friendsOf(ann), await friendsOf(ben)]).toEqual([[ben.id], [ann.id]]);
});

test("somebody who asks again and again is heard three times a day, by those who are away too", async () => {
  const groupID = "g";
  const groupInfo = { groupID, groupName: "Garden", groupType: 2, ex: "" };
  await ben.im.createGroup({ memberUserIDs: [], groupInfo });
  const requests = {
    OnFriendApplicationAdded: () => ask(ann, ben),
    OnGroupApplicationAdded: () => ann.im.joinGroup({ groupID, reqMsg: "", joinSource: 3, ex: "" }),
  } as const;
  const heard = async (name: keyof typeof requests) => {
    await ben.im.getFriendListPage(everyone);
    return ben.names().filter((other) => other === name).length;
  };
  for (const name of ["OnFriendApplicationAdded", "OnGroupApplicationAdded"] as const) {
    for (let count = 0; count < 3; count += 1) await requests[name]();
    if (name === "OnFriendApplicationAdded") {
      await ben.im.refuseFriendApplication({ toUserID: ann.id, handleMsg: "" });
    }
    for (let count = 0; count < 5; count += 1) await requests[name]();
    expect(await heard(name)).toBe(3);

    ben.events.length = 0;
    service.hub.connections.cut(ben.id);
    await requests[name]();
    await ben.next("OnSyncServerFinish");
    expect(await heard(name)).toBe(0);
    later += 86_400_000;
    await requests[name]();
    expect(await heard(name)).toBe(1);
  }
});

test("whoever became a friend last is listed first, where apps begin", async () => {
  const cat = await service.user("Cat");
  await service.befriend(ann, ben);
  await service.befriend(ann, cat);
  expect(await friendsOf(ann)).toEqual([cat.id, ben.id]);
});
