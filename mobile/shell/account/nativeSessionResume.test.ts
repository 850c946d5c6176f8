/*
 * Exercises the saved sign-in against a storage that is a single variable and a clock that stands
 * still. Tests go through save, readForLaunch and clear, but also set or inspect the stored text
 * directly to see what really remains. The table at the end checks the failure handler alone, with
 * a clear that merely counts its calls.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CoreError } from "../../../core/kernel/CoreError";
import type { SessionResumeTicket } from "../../../core/kernel/signInRecords";
import {
  createNativeSessionResume,
  handleNativeSessionResumeFailure,
  type NativeSessionResume,
} from "./nativeSessionResume";

/**
 * A fixed time makes the expiry boundary exact: NOW + 1 is still valid, while NOW itself already
 * counts as expired.
 */
const NOW = 1_000_000;
const ticket: SessionResumeTicket = {
  serverOrigin: "https://chat.example",
  instanceId: "00000000-0000-4000-8000-000000000000",
  userId: "ann",
  accessToken: "token",
  expiresAt: NOW + 1,
  platform: "android",
};
const consent = { keepSignedInForNotifications: true, backgroundOnline: true };

let stored: string | null;
/**
 * When false, remove resolves but leaves the text in place, like a storage that fails silently.
 */
let removable: boolean;
let resume: NativeSessionResume;

beforeEach(() => {
  stored = null;
  removable = true;
  resume = createNativeSessionResume(
    {
      get: async () => stored,
      set: async (text) => {
        stored = text;
      },
      remove: async () => {
        if (removable) stored = null;
      },
    },
    () => NOW,
  );
});

describe("the saved sign-in", () => {
  it("is read back as it was saved", async () => {
    await resume.save(ticket, consent);
    expect(await resume.readForLaunch("android")).toEqual({ kind: "active", ticket });
  });

  it.each([
    ["without consent", ticket, { keepSignedInForNotifications: true }],
    ["of a browser", { ...ticket, platform: "web" as const }, consent],
    ["that has expired", { ...ticket, expiresAt: NOW }, consent],
  ])("is refused %s", async (_, candidate, given) => {
    await expect(resume.save(candidate, given)).rejects.toMatchObject({ code: "AUTH_REQUIRED" });
    expect(stored).toBeNull();
  });

  it.each([
    ["expired", { ...ticket, expiresAt: NOW }, { kind: "expired", userId: "ann" }],
    ["of another platform", { ...ticket, platform: "ios" }, undefined],
    ["of another form", { ...ticket, more: 1 }, undefined],
  ])("is removed when it is %s", async (_, record, result) => {
    // Placed directly in the storage, because save would refuse the expired record.
    stored = JSON.stringify(record);
    const read = await resume.readForLaunch("android");
    if (result) expect(read).toMatchObject(result);
    else expect(read).toBeUndefined();
    // An expired result names the account but must not carry the access token. The fallback is
    // needed because JSON.stringify(undefined) gives undefined, not a string.
    expect(JSON.stringify(read) ?? "").not.toContain("token");
    expect(stored).toBeNull();
  });

  it("is gone once a clear was asked for, whatever was on its way", async () => {
    await resume.save(ticket, consent);
    // Neither call is awaited before clear, which raises the generation at once. Both noted the
    // old generation when called, so the read gives nothing and the save is rejected.
    const read = resume.readForLaunch("android");
    const save = resume.save(ticket, consent);
    const clear = resume.clear();
    expect(await read).toBeUndefined();
    await expect(save).rejects.toMatchObject({ code: "STALE_SESSION" });
    await clear;
    expect(stored).toBeNull();
  });

  it("counts as removed only when it can't be read any more", async () => {
    await resume.save(ticket, consent);
    removable = false;
    await expect(resume.clear()).rejects.toMatchObject({ code: "CLEANUP_FAILED" });
  });
});

// The last two rows carry the same error and differ only in whether the operation is still
// current; a replaced one must not clear a newer sign-in.
it.each([
  ["a lost connection", new CoreError("NETWORK_ERROR", ""), true, "retained", 0],
  ["a refused sign-in", new CoreError("AUTH_REQUIRED", ""), true, "cleared", 1],
  ["an operation that was replaced", new CoreError("AUTH_REQUIRED", ""), false, "superseded", 0],
])("after %s the saved sign-in is handled rightly", async (_, error, current, outcome, clears) => {
  let cleared = 0;
  const clear = async () => {
    cleared += 1;
  };
  expect(await handleNativeSessionResumeFailure(error, () => current, clear)).toBe(outcome);
  expect(cleared).toBe(clears);
});
