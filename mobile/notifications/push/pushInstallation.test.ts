/*
 * Tests how the installation id is created, kept and refused, and which raw tokens the parser
 * takes. `device` holds files in a map that outlives each `start()`, so calling `start` again
 * plays a new process on the same device. The token cases at the end need no files.
 */
import { randomUUID } from "node:crypto";
import { expect, it } from "vitest";
import { TestPushProvider } from "./pushFixtures";
import { createPushInstallation } from "./pushInstallation";
import { parseNativeRemotePushToken } from "./remotePushProvider";

const APP = "chat.pelio.app";
const PATH = "file:///documents/push-installation-v1.json";

/** The files of a device; it may stop at any write. */
function device() {
  const texts = new Map<string, string>();
  const state = { stopsAfterWriting: false };
  const files = {
    documentDirectory: "file:///documents/",
    readText: async (path: string) => texts.get(path),
    writeText: async (path: string, text: string) => {
      // When told to stop, it stores only the first nine characters and then throws, like a
      // process that dies in the middle of a write.
      texts.set(path, state.stopsAfterWriting ? text.slice(0, 9) : text);
      if (state.stopsAfterWriting) throw new Error("Stopped");
    },
    move: async (from: string, to: string) => {
      texts.set(to, texts.get(from) ?? "");
      texts.delete(from);
    },
  };
  return { texts, state, start: () => createPushInstallation(files, randomUUID) };
}

it("an installation keeps its id, also when its first start was cut off", async () => {
  const { texts, state, start } = device();
  state.stopsAfterWriting = true;
  await expect(start()(APP)).rejects.toThrow("Stopped");
  state.stopsAfterWriting = false;
  // The torn text lies under the temporary name, so this start finds no finished file, writes a
  // new one over it and moves it into place. That is why a single entry remains below.
  const id = await start()(APP);
  expect(await start()(APP)).toBe(id);
  expect([...texts]).toEqual([
    [PATH, JSON.stringify({ schemaVersion: 1, appId: APP, installationId: id })],
  ]);
});

it("one process has one app, whose id is made once", async () => {
  const installationId = device().start();
  // The second call comes while the first is still reading, and both get the id from the same
  // promise.
  const [one, two] = await Promise.all([installationId(APP), installationId(APP)]);
  expect(one).toBe(two);
  await expect(installationId("chat.other")).rejects.toThrow("应用发行身份发生变化。");
});

const valid = { schemaVersion: 1, appId: APP, installationId: randomUUID() };

it.each([
  ["is of another app", { ...valid, appId: "chat.other" }, "安装标识归属或格式不正确。"],
  ["is of a later version", { ...valid, schemaVersion: 2 }, "安装标识归属或格式不正确。"],
  ["holds something more", { ...valid, more: 1 }, "安装标识归属或格式不正确。"],
  ["is no record", undefined, "安装标识无法读取。"],
])("a file that %s is refused and left as it is", async (_, record, message) => {
  const { texts, start } = device();
  // A lone brace is not valid JSON, so the row without a record fails at parsing and gets the
  // other message.
  const text = record ? JSON.stringify(record) : "{";
  texts.set(PATH, text);
  await expect(start()(APP)).rejects.toThrow(message);
  // The text must be unchanged: a refused file is not replaced with a new id.
  expect(texts.get(PATH)).toBe(text);
});

it.each([
  ["its own", { provider: "fcm", kind: "fcm-registration-token" }, new TestPushProvider(), true],
  [
    "another kind",
    { provider: "fcm", kind: "jpush-registration-id" },
    new TestPushProvider(),
    false,
  ],
  [
    "an iPhone's",
    { provider: "apns", kind: "apns-device-token" },
    { provider: "apns", platform: "ios" },
    true,
  ],
  [
    "an iPhone's on another device",
    { provider: "apns", kind: "apns-device-token" },
    { provider: "apns", platform: "android" },
    false,
  ],
] as const)("a provider takes a token of %s kind: %s", (_, record, provider, isTaken) => {
  // Eight hex digits meet both the length limit and the whole-byte rule for `apns`, so a refusal
  // here comes from the kind or the platform.
  const raw = { ...record, token: "0123abcd" };
  expect(parseNativeRemotePushToken(raw, provider)).toEqual(isTaken ? raw : undefined);
  // With seven characters the token is refused in every row, also where the kind fits.
  expect(parseNativeRemotePushToken({ ...raw, token: "0123abc" }, provider)).toBeUndefined();
});
