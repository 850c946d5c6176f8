import { expect, it } from "vitest";
import type { FriendApplication, FriendApplicationPage } from "../contacts/contacts";
import {
  countPendingIncomingFriendRequests,
  friendRequestDismissKey,
  readPendingFriendRequestKeys,
  updateFriendRequestBadge,
} from "./requestBadge";

const request = (from: string, createdAtMs = 1): FriendApplication => ({
  from: { userId: from, displayName: from },
  to: { userId: "me", displayName: "me" },
  createdAtMs,
  status: "pending",
});

function session(pages: FriendApplicationPage[], answered: readonly string[] = []) {
  const cursors: (string | undefined)[] = [];
  return {
    cursors,
    listFriendApplications: async ({ cursor }: { cursor?: string | undefined }) => {
      cursors.push(cursor);
      return pages[Math.min(cursors.length, pages.length) - 1] ?? { items: [] };
    },
    incomingFriendApplicationStatus: ({ from }: FriendApplication) =>
      answered.includes(from.userId) ? ("accepted" as const) : undefined,
  };
}

it("counts who waits for an answer", async () => {
  const pages = [
    { items: [request("a"), request("b")], nextCursor: "1" },
    { items: [request("a", 2), request("c"), { ...request("d"), status: "rejected" as const }] },
  ];
  const dismissed = new Set([friendRequestDismissKey("incoming", "c", "me", 1)]);
  const read = session(pages, ["b"]);
  expect(await readPendingFriendRequestKeys(read, () => true)).toEqual([
    "incoming:a:me:1",
    "incoming:c:me:1",
  ]);
  expect(read.cursors).toEqual([undefined, "1"]);
  expect(
    await countPendingIncomingFriendRequests(session(pages, ["b"]), undefined, dismissed),
  ).toBe(1);
});

it("reads four pages at most, and none twice", async () => {
  let count = 0;
  const endless = session([]);
  endless.listFriendApplications = async () => {
    count += 1;
    return { items: [request(`u${count}`)], nextCursor: String(count) };
  };
  expect(await readPendingFriendRequestKeys(endless, () => true)).toHaveLength(4);
  const stuck = session([{ items: [], nextCursor: "1" }]);
  await readPendingFriendRequestKeys(stuck, () => true);
  expect(stuck.cursors).toEqual([undefined, "1"]);
  expect(await readPendingFriendRequestKeys(stuck, () => false)).toBeUndefined();
});

it("keeps the state of an unchanged badge", () => {
  const state = { generation: 1, scopeKey: "s", keys: ["a", "b"] };
  expect(updateFriendRequestBadge(state, structuredClone(state))).toBe(state);
  const next = { ...state, keys: ["b", "a"] };
  expect(updateFriendRequestBadge(state, next)).toBe(next);
});
