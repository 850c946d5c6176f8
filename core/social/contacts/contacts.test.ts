/*
 * Checks that contact data is trimmed or refused at the schemas' limits, and how a relationship
 * read back is matched against a change.
 */
import { describe, expect, it } from "vitest";
import {
  ContactSchema,
  FriendLookupInputSchema,
  FriendLookupResultSchema,
  matchesPeerRelationshipChange,
} from "./contacts";

const contact = { userId: "u", displayName: "Ann" };

describe("contacts", () => {
  it("are cleaned", () => {
    // U+3000 is trimmed like a plain blank, and a blank remark becomes the empty string. The id
    // keeps its leading blank.
    const raw = {
      userId: " u",
      displayName: "\u3000Ann ",
      remark: "  ",
      avatarUrl: "HTTPS://a.b/c",
    };
    expect(ContactSchema.parse(raw)).toEqual({ ...raw, displayName: "Ann", remark: "" });
  });

  // The long address has 12 + 8181 = 8193 characters, one above the limit.
  it.each([
    { displayName: " " },
    { avatarUrl: "ftp://a.b/c" },
    { avatarUrl: "/c" },
    { avatarUrl: `https://a.b/${"c".repeat(8181)}` },
    { nickname: "A" },
  ])("refuse %#", (change) => {
    expect(ContactSchema.safeParse({ ...contact, ...change }).success).toBe(false);
  });

  it("are looked up by plain, distinct ids", () => {
    // Undefined means the ids were accepted, since a successful parse has no error.
    const problem = (ids: string[]) =>
      FriendLookupInputSchema.safeParse(ids).error?.issues[0]?.message;
    expect(problem([])).toBeUndefined();
    expect(problem(["a", "b"])).toBeUndefined();
    expect(problem(["a", "a"])).toBe("Duplicate friend lookup ID");
    // U+0085 is a control character that \s does not match, so it needs the \p{Cc} part of the
    // pattern.
    for (const id of ["a b", "a'", 'a"', "a\\", "a\u0085"]) {
      expect(problem([id])).toBe("Invalid friend lookup ID");
    }
    expect(problem(Array.from({ length: 51 }, (_, index) => `u${index}`))).toBeDefined();
    expect(FriendLookupResultSchema.safeParse([contact, contact]).error?.issues[0]?.message).toBe(
      "Duplicate friend lookup result",
    );
  });

  it.each([
    ["unblock", true, false, true],
    ["block", false, false, false],
    ["delete", false, true, true],
    ["delete", true, false, false],
  ] as const)("show a change: %s", (change, isFriend, isBlocked, matches) => {
    expect(matchesPeerRelationshipChange(change, { isFriend, isBlocked })).toBe(matches);
  });
});
