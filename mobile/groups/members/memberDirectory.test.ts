import { expect, it } from "vitest";
import { groupDetails } from "../../../core/social/groupFixtures";
import {
  createNativeGroupMemberDirectory,
  editNativeGroupMemberSearch,
  filterNativeGroupMembers,
  memberDirectoryRead,
  submitNativeGroupMemberSearch,
} from "./memberDirectory";

const fresh = createNativeGroupMemberDirectory();
const search = (text: string, state = fresh) =>
  submitNativeGroupMemberSearch(editNativeGroupMemberSearch(state, text));

it("a search goes through all members, and ends with the emptied field", () => {
  const administrators = filterNativeGroupMembers(fresh, "administrators");
  const found = search(" ann ", administrators);
  expect(found).toMatchObject({ input: "ann", query: "ann", filter: "all" });
  expect(filterNativeGroupMembers(found, "administrators")).toBe(found);
  expect(editNativeGroupMemberSearch(found, "an").query).toBe("ann");
  expect(editNativeGroupMemberSearch(found, " ")).toMatchObject({ query: undefined });
});

it.each([
  ["128 characters outside the basic plane", "😀".repeat(128), true],
  ["129 characters", "😀".repeat(129), false],
  ["a wildcard", "50%", false],
  ["a control character", "a\tb", false],
])("a search for %s", (_, text, isValid) => {
  const before = search("ann");
  const after = search(text, before);
  expect(after.invalidQuery).toBe(!isValid);
  expect(after.query).toBe(isValid ? text : "ann");
  expect(editNativeGroupMemberSearch(after, "b").invalidQuery).toBe(false);
});

it("asks for what the account may see", () => {
  const searching = search("ann");
  const read = (details: Parameters<typeof memberDirectoryRead>[1], groupId = "g") =>
    memberDirectoryRead(groupId, details, searching);
  const all = { purpose: "member-directory", filter: "all", query: "ann" };
  const hidden = { hideMemberList: true };
  expect(read(groupDetails())).toEqual(all);
  expect(read(groupDetails("admin", hidden))).toEqual(all);
  expect(read(groupDetails("member", hidden))).toEqual({
    purpose: "member-directory",
    filter: "administrators",
  });
  expect(read(undefined)).toBeUndefined();
  expect(read(groupDetails(), "other")).toBeUndefined();
  expect(read(groupDetails("member", { status: "banned" }))).toBeUndefined();
});
