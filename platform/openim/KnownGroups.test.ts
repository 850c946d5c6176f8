import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { OpenImRemoteCallName } from "../../core/openim/library/wire";
import {
  createTestService,
  TEST_ORIGIN,
  type TestService,
  type TestUser,
} from "../../e2e/testService";
import { seededRandom } from "../../lib/seededRandom";
import { runCall } from "../../server/im/calls";

const GROUPS = ["chess", "garden", "hiking"];
const ROUNDS = 100;
const CHANGES = 12;
const READINGS = [
  "getSpecifiedGroupsInfo",
  "isJoinGroup",
  "getUsersInGroup",
  "getSpecifiedGroupMembersInfo",
] as const;

let service: TestService;
// Time moves between the comparisons alone: a mute must not run out in the middle of one.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"] }));
afterEach(async () => {
  await service.close();
  vi.useRealTimers();
});

test.each([1, 2])("answers as the service would, whatever happens (%i)", async (seed) => {
  const below = seededRandom(seed);
  const one = <Item>(items: readonly Item[]) => items[below(items.length)] as Item;
  service = createTestService();
  const names = ["Ann", "Ben", "Cleo", "Dora", "Emil"];
  const people = await Promise.all(names.map((name) => service.user(name)));
  for (const [index, person] of people.entries()) {
    for (const friend of people.slice(index + 1)) await service.befriend(person, friend);
  }
  const ids = people.map(({ id }) => id);
  for (const groupID of GROUPS) {
    const groupInfo = { groupID, groupName: groupID, groupType: 2, ex: "" };
    await one(people).im.createGroup({ memberUserIDs: [one(ids), one(ids)], groupInfo });
  }

  const changes: ((im: TestUser["im"], groupID: string, userID: string) => Promise<unknown>)[] = [
    (im, groupID) =>
      im.setGroupInfo({ groupID, groupName: `Name ${below(99)}`, needVerification: 2 }),
    (im, groupID) => im.joinGroup({ groupID, reqMsg: "", joinSource: 3, ex: "" }),
    (im, groupID, userID) => im.inviteUserToGroup({ groupID, userIDList: [userID], reason: "" }),
    (im, groupID, userID) => im.kickGroupMember({ groupID, userIDList: [userID], reason: "" }),
    (im, groupID, userID) => im.changeGroupMemberMute({ groupID, userID, mutedSeconds: below(2) }),
    (im, groupID) => im.changeGroupMute({ groupID, isMute: below(2) === 0 }),
    (im, groupID, userID) =>
      im.setGroupMemberInfo({ groupID, userID, nickname: `Nick ${below(9)}` }),
    (im, groupID, userID) => im.setGroupMemberInfo({ groupID, userID, roleLevel: one([20, 60]) }),
    (im, groupID, newOwnerUserID) => im.transferGroupOwner({ groupID, newOwnerUserID }),
    (im, groupID) => im.quitGroup(groupID),
  ];
  const argumentOf = (name: OpenImRemoteCallName, groupID: string) => {
    if (name === "getSpecifiedGroupsInfo") return [groupID];
    return name === "isJoinGroup" ? groupID : { groupID, userIDList: ids };
  };
  const ask = ({ im }: TestUser, name: (typeof READINGS)[number], groupID: string) =>
    outcome(() => im[name](argumentOf(name, groupID) as never));

  for (let round = 0; round < ROUNDS; round += 1) {
    const waiting: Promise<unknown>[] = [];
    vi.setSystemTime(Date.now() + 700);
    for (let change = 0; change < CHANGES; change += 1) {
      const person = one(people);
      waiting.push(outcome(() => one(changes)(person.im, one(GROUPS), one(ids))));
      waiting.push(ask(one(people), one(READINGS), one(GROUPS)));
      if (below(12) === 0) service.hub.connections.cut(one(ids));
      if (below(12) === 0) waiting.push(rename(one(people), `Somebody ${round} ${change}`));
      if (below(3) === 0) await new Promise(setImmediate);
    }
    await new Promise(setImmediate);
    // Nobody waits for the next attempt of a device: it hears that the network is back.
    for (const { im } of people) await im.networkStatusChanged();
    await Promise.all([...waiting, ...people.map(toldEverything)]);
    const comparisons = people.flatMap((person) =>
      GROUPS.flatMap((groupID) => READINGS.map((name) => ({ person, groupID, name }))),
    );
    const answers = comparisons.map(({ person, groupID, name }) => ask(person, name, groupID));
    const expected = comparisons.map(({ person: { id: userID }, groupID, name }) =>
      outcome(async () => {
        const caller = { userID, operationID: "" };
        return runCall(service.hub, caller, name, argumentOf(name, groupID), randomUUID());
      }),
    );
    expect(await Promise.all(answers), `round ${round}`).toEqual(await Promise.all(expected));
  }
});

async function outcome(call: () => Promise<unknown>): Promise<unknown> {
  try {
    return await call();
  } catch (failure) {
    return (failure as { code: number }).code;
  }
}

async function rename({ auth }: TestUser, displayName: string): Promise<void> {
  const response = await service.fetch(`${TEST_ORIGIN}/v1/account/profile`, {
    method: "POST",
    headers: { authorization: `Bearer ${auth.accessToken}` },
    body: JSON.stringify({ username: auth.user.username, displayName }),
  });
  expect(response.status).toBe(200);
}

async function toldEverything({ id, im, events }: TestUser): Promise<void> {
  const last = () => events.findLast(({ name }) => /Connect|Sync/.test(name))?.name;
  while (last() !== "OnSyncServerFinish") await new Promise(setImmediate);
  await im.getConversationIDBySessionType({ sourceID: id, sessionType: 1 });
}
