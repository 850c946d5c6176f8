import { describe, expect, it } from "vitest";
import type { AccountProfile } from "../../../core/api/accountRecords";
import { CoreError } from "../../../core/kernel/CoreError";
import type { User } from "../../../core/kernel/signInRecords";
import { EndOfList } from "./EndOfList";
import { isPasswordChangeReady, isPasswordRefusal } from "./passwordChange";
import { canSaveProfile, displayNameAfterRead, isProfileRefusal } from "./profileEditing";

const user = { id: "u", username: "ann", displayName: "Ann" } as User;
const known: AccountProfile = { user };
const pending: AccountProfile = { user, pending: { username: "ann", displayName: "Anna" } };

describe("the display name after the profile was read again", () => {
  it.each([
    ["keeps what was typed while only the photo was in doubt", "Annie", known, "avatar", "Annie"],
    ["follows the server after a save in doubt", "Annie", known, "profile", "Ann"],
    ["shows the update that the server still makes", "Annie", pending, "avatar", "Anna"],
  ] as const)("%s", (_, typed, read, unconfirmed, shown) => {
    expect(displayNameAfterRead(typed, known, read, unconfirmed)).toBe(shown);
  });
});

it("a profile is saved only when there is something to save", () => {
  const canSave = (displayName: string, profile = known) =>
    canSaveProfile({ username: "ann", displayName }, user, profile);
  expect(["  ", " Ann ", "Anna"].map((name) => canSave(name))).toEqual([false, false, true]);
  expect(canSave("Ann", pending)).toBe(true);
});

it("a refusal leaves no doubt, anything else does", () => {
  const failed = (status: number | undefined, serverCode?: string) =>
    new CoreError("HTTP_ERROR", "x", { status, serverCode });
  expect(isProfileRefusal(failed(409, "DISPLAY_NAME_TAKEN"))).toBe(true);
  expect(isProfileRefusal(failed(422, "MEDIA_INVALID_IMAGE"))).toBe(true);
  expect(isProfileRefusal(failed(409, "PROFILE_UPDATE_PENDING"))).toBe(false);
  expect(isProfileRefusal(failed(409, "SOMETHING_ELSE"))).toBe(false);
  expect([400, 499, 500, undefined].map((status) => isPasswordRefusal(failed(status)))).toEqual([
    true,
    true,
    false,
    false,
  ]);
  expect(isPasswordRefusal(new CoreError("REQUEST_TIMEOUT", "x"))).toBe(false);
});

it.each([
  ["1234567", "new password", "new password", false],
  ["12345678", "12345678", "12345678", false],
  ["12345678", "new password", "new passwort", false],
  ["12345678", "1234567", "1234567", false],
  ["12345678", "n".repeat(128), "n".repeat(128), true],
])("password %s to %s, repeated as %s", (current, wanted, again, ready) => {
  expect(isPasswordChangeReady(current, wanted, again)).toBe(ready);
});

it("the end of a list is near only for the page that follows now", () => {
  const end = new EndOfList();
  end.placed("b", 900);
  expect(end.isNear("b")).toBe(false);
  end.resized(600);
  expect(end.isNear("b")).toBe(false);
  end.scrolled(140);
  expect(end.isNear("b")).toBe(true);
  expect(end.isNear("c")).toBe(false);
});
