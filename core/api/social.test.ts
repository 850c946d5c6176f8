import { describe, expect, it } from "vitest";
import type { GroupHistorySettings } from "../social/groupHistoryRecords";
import {
  clientFor,
  heldReply,
  INSTANCE,
  NOW,
  OPENIM_PEER,
  OPENIM_USER,
  refusal,
  reply,
  user,
} from "./apiFixtures";

const WINDOW = "POST /v1/groups/g%2F1/history-window";
const group = {
  id: "g1",
  name: "Group",
  ownerUserId: OPENIM_USER,
  createdAtMs: NOW,
  memberCount: 2,
  status: "active",
  announcement: "",
};

describe("contacts", () => {
  it("finds exactly the asked name", async () => {
    const { client, signIn, requests } = clientFor({
      "GET /v1/users/by-username/ann": () => reply(user),
      "GET /v1/users/by-username/bob": () => reply(user),
    });
    await signIn();
    expect(await client.findUser("Ann")).toEqual(user);
    expect(requests[0]?.path).toBe("/v1/users/by-username/ann");
    await expect(client.findUser("bob")).rejects.toMatchObject({
      message: "服务器返回了不同账号。",
    });
  });

  it("refuses a page that is longer than asked", async () => {
    const items = [
      { userId: "a", displayName: "A" },
      { userId: "b", displayName: "B" },
    ];
    const { client, signIn } = clientFor({
      "GET /v1/contacts/blocked": () => reply({ items }),
    });
    await signIn();
    expect((await client.listBlockedUsers({ limit: 2 })).items).toEqual(items);
    await expect(client.listBlockedUsers({ limit: 1 })).rejects.toMatchObject({
      message: "服务器返回的分页数量不正确。",
    });
  });
});

describe("groups", () => {
  it("reads the visible history of one group", async () => {
    const range = { groupId: "g/1", minSequence: 3, maxSequence: 0, sinceMs: 0 };
    const { client, signIn, routes } = clientFor({ [WINDOW]: () => reply(range) });
    await signIn();
    expect(await client.getGroupHistoryWindow("g/1")).toEqual(range);
    routes[WINDOW] = () => reply({ ...range, groupId: "g2" });
    await expect(client.getGroupHistoryWindow("g/1")).rejects.toMatchObject({
      message: "群历史范围不匹配。",
    });
    routes[WINDOW] = () => refusal(404, "NOT_FOUND");
    expect(await client.getGroupHistoryWindow("g/1")).toBeUndefined();
    routes[WINDOW] = () => refusal(409, "GROUP_HISTORY_UNSUPPORTED");
    expect(await client.getGroupHistoryWindow("g/1")).toBeUndefined();
    routes[WINDOW] = () => refusal(404, "USER_NOT_FOUND");
    await expect(client.getGroupHistoryWindow("g/1")).rejects.toMatchObject({ status: 404 });
  });

  it("takes a saved history policy only as it was sent, one revision on", async () => {
    const settings: GroupHistorySettings = {
      groupId: "g1",
      groupCreatedAtMs: NOW,
      revision: 4,
      policy: { mode: "since", date: "2026-02-28" },
    };
    const route = "POST /v1/groups/history";
    const { client, signIn, routes } = clientFor({
      [route]: ({ body }) => reply({ ...(body as object), revision: 5 }),
    });
    await signIn();
    expect((await client.setGroupHistoryPolicy(settings)).revision).toBe(5);
    for (const change of [
      { revision: 4 },
      { revision: 5, policy: { mode: "since", date: "2026-03-01" } },
      { revision: 5, policy: { mode: "all" } },
      { revision: 5, groupCreatedAtMs: 1 },
    ]) {
      routes[route] = () => reply({ ...settings, ...change });
      await expect(client.setGroupHistoryPolicy(settings)).rejects.toMatchObject({
        message: "群历史设置不匹配。",
      });
    }
  });

  it.each([
    ["one group", [group], true],
    ["a banned group", [{ ...group, status: "banned" }], false],
    ["a group twice", [group, group], false],
    ["more than asked", [group, { ...group, id: "g2" }, { ...group, id: "g3" }], false],
  ])("judges a page with %s", async (_, items, isValid) => {
    const { client, signIn } = clientFor({
      "POST /v1/groups/public": () => reply({ items }),
      [`GET /v1/contacts/${OPENIM_PEER}/mutual-groups`]: () => reply({ items }),
    });
    await signIn();
    const listing = () => client.listPublicGroups({ limit: 2 });
    const mutual = () => client.listMutualGroups({ peerUserId: OPENIM_PEER, limit: 2 });
    if (isValid) {
      expect((await listing()).items).toEqual(items);
      expect((await mutual()).items).toEqual(items);
      return;
    }
    await expect(listing()).rejects.toMatchObject({ message: "公开群分页不匹配。" });
    await expect(mutual()).rejects.toMatchObject({
      message: "服务器返回的共同群组分页不正确。",
    });
  });
});

it("takes a pin as set only on a plain yes", async () => {
  const route = "POST /v1/message-pins/remove";
  const { client, signIn, routes } = clientFor({ [route]: () => reply({ ok: true }) });
  await signIn();
  const pin = {
    conversationId: "c1",
    recipient: { kind: "user", id: OPENIM_PEER },
    id: INSTANCE,
  } as const;
  expect(await client.removeMessagePin(pin)).toBeUndefined();
  for (const answer of [{ ok: false }, { ok: true, note: "" }]) {
    routes[route] = () => reply(answer);
    await expect(client.removeMessagePin(pin)).rejects.toMatchObject({
      message: "服务器响应格式不正确。",
    });
  }
});

it("takes presence of asked accounts only", async () => {
  const online = { userId: OPENIM_PEER, status: "online" };
  const { client, signIn } = clientFor({
    "POST /v1/policy/presence": () => reply({ enabled: true, items: [online] }),
  });
  await signIn();
  const presence = await client.getPresence([OPENIM_PEER, OPENIM_USER]);
  expect(presence.items).toEqual([online]);
  await expect(client.getPresence([OPENIM_USER])).rejects.toMatchObject({
    message: "在线状态响应不匹配。",
  });
});

describe("folders and notes", () => {
  const route = "POST /v1/chat-organization";
  const mutation = {
    requestId: INSTANCE,
    expectedRevision: 2,
    change: { type: "set-note", target: { kind: "user", id: "u" }, label: "Ann" },
  } as const;
  const receipt = (appliedRevision: number) => ({
    organization: { revision: appliedRevision, folders: [], notes: [] },
    appliedRevision,
    replayed: false,
  });

  it("are changed from the revision that was read", async () => {
    const { client, signIn, routes, requests } = clientFor({ [route]: () => reply(receipt(3)) });
    await signIn();
    expect(await client.updateChatOrganization(mutation)).toEqual(receipt(3));
    routes[route] = () => reply(receipt(4));
    await expect(client.updateChatOrganization(mutation)).rejects.toMatchObject({
      message: "服务器返回了不同操作版本的个人设置回执。",
    });
    const malformed = { ...mutation, requestId: "1" };
    await expect(client.updateChatOrganization(malformed)).rejects.toMatchObject({
      code: "INVALID_CHAT_ORGANIZATION",
    });
    expect(requests).toHaveLength(2);
  });

  it("are not waited for after signing out", async () => {
    const { client, signIn } = clientFor({ "GET /v1/chat-organization": heldReply().reply });
    await signIn();
    const reading = client.getChatOrganization();
    client.clearSession();
    await expect(reading).rejects.toMatchObject({ code: "STALE_SESSION" });
    await expect(client.getChatOrganization()).rejects.toMatchObject({ code: "AUTH_REQUIRED" });
  });
});
