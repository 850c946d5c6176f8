import { expect, it, vi } from "vitest";
import type { User } from "../../../core/kernel/signInRecords";
import type { ProductRoute } from "../../ui/page/contracts";
import { TypedUsernameSchema } from "../typedUsername";
import { findContact } from "./findContact";

it.each([
  [" @Ann_9 ", "ann_9"],
  ["ANN", "ann"],
  ["@@ann", undefined],
  ["an", undefined],
  ["a".repeat(33), undefined],
  ["ann lee", undefined],
  ["ann-lee", undefined],
])("reads the username in %j", (text, username) => {
  expect(TypedUsernameSchema.safeParse(text).data).toBe(username);
});

const user = (name: string): User => ({
  id: `id of ${name}`,
  username: name,
  displayName: name,
  openImUserId: `im ${name}`,
});
const own = user("ann");

function find(username: string, route: Partial<Extract<ProductRoute, { kind: "add-contact" }>>) {
  const getPeerRelationship = vi.fn(async () => ({ isFriend: true, isBlocked: false }));
  const api = { findUser: async (name: string) => user(name), getPeerRelationship };
  const { signal } = new AbortController();
  const match = findContact(api, own, { kind: "add-contact", ...route }, username, signal);
  return { match, getPeerRelationship };
}

it("goes on with what was written to the same account", async () => {
  const draft = { userId: "id of ben", message: "Hello", sent: false };
  expect((await find("ben", { draft }).match)?.draft).toBe(draft);
  expect((await find("cat", { draft }).match)?.draft).toEqual({
    userId: "id of cat",
    message: "",
    sent: false,
  });
});

it("asks nobody how the account stands to itself", async () => {
  const { match, getPeerRelationship } = find("ann", {});
  expect((await match)?.relationship.isFriend).toBe(false);
  expect(getPeerRelationship).not.toHaveBeenCalled();
});

it("finds nobody when a name from a code belongs to somebody else now", async () => {
  const code = { username: "Ben", expectedUserId: "id of the former ben" };
  expect(await find("ben", code).match).toBeUndefined();
  expect(await find("Ben", code).match).toBeUndefined();
  expect(await find("cat", code).match).toBeDefined();
});
