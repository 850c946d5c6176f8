import { createHash } from "node:crypto";
import { describe, expect, it } from "vitest";
import type { WindowNews } from "../../platform/otherWindowsDoor";
import { LocalContacts } from "./LocalContacts";
import { parseContactLocalState } from "./localContactsFile";

const pause = () => new Promise<void>((resolve) => setTimeout(resolve, 3));

function device() {
  const stored = new Map<string, string>();
  const windows = new Map<object, (news: WindowNews) => void>();
  const otherWindows = () => {
    const own = {};
    return {
      tell(news: WindowNews) {
        for (const [window, hear] of windows) if (window !== own) hear(news);
      },
      subscribe(hear: (news: WindowNews) => void) {
        windows.set(own, hear);
        return () => windows.delete(own);
      },
    };
  };
  const doors = {
    sha256Hex: async (text: string) => createHash("sha256").update(text).digest("hex"),
    files: {
      documentDirectory: "file:///docs/",
      async readText(path: string) {
        await pause();
        return stored.get(path);
      },
      async writeText(path: string, text: string) {
        await pause();
        stored.set(path, text);
      },
    },
  };
  return {
    stored,
    files: doors.files,
    start: () => new LocalContacts({ ...doors, otherWindows: otherWindows() }),
  };
}

async function settled(contacts: LocalContacts) {
  for (let round = 0; round < 12; round += 1) await pause();
  const { deletedFriends, dismissedFriendRequests } = contacts.getSnapshot();
  return [[...deletedFriends], [...dismissedFriendRequests]];
}

describe("parseContactLocalState", () => {
  it.each([[[]], [null], [3], [{ deletedFriends: "a" }]])("reads %j as nothing", (value) => {
    expect(parseContactLocalState(value)).toEqual({ deletedFriends: [], dismissedRequests: [] });
  });

  it("keeps the first 500 valid entries", () => {
    const ids = Array.from({ length: 600 }, (_, index) => `u${index}`);
    const deletedFriends = ["", "u0", 7, "x".repeat(513), ...ids];
    const parsed = parseContactLocalState({ deletedFriends });
    expect(parsed.deletedFriends).toEqual(ids.slice(0, 500));
  });
});

describe("LocalContacts", () => {
  it("keeps each account's entries over a restart", async () => {
    const { start, stored } = device();
    const contacts = start();
    contacts.open("a");
    await settled(contacts);
    contacts.markDeletedFriend("ann");
    contacts.dismissFriendRequest("incoming:ben:me:1");
    contacts.open("b");
    expect(await settled(contacts)).toEqual([[], []]);
    expect([...stored.keys()]).toEqual([expect.stringMatching(/contact-local-v1-[0-9a-f]{64}/)]);

    const restarted = start();
    restarted.open("a");
    expect(await settled(restarted)).toEqual([["ann"], ["incoming:ben:me:1"]]);
  });

  it("joins changes made before the file was read with what it holds", async () => {
    const { start } = device();
    const before = start();
    before.open("a");
    before.markDeletedFriend("ann");
    before.markDeletedFriend("ben");
    await settled(before);

    const contacts = start();
    contacts.open("a");
    contacts.markDeletedFriend("cem");
    contacts.reconcileLoadedFriends([{ userId: "ann" }]);
    // A new session of the same account begins before anything is read.
    contacts.open("a");
    expect(await settled(contacts)).toEqual([["ben", "cem"], []]);
    contacts.unmarkDeletedFriend("cem");
    await settled(contacts);
    const restarted = start();
    restarted.open("a");
    expect(await settled(restarted)).toEqual([["ben"], []]);
  });

  it("keeps what another window has written, also when it heard nothing of it", async () => {
    const { start } = device();
    const [one, other] = [start(), start()];
    for (const contacts of [one, other]) contacts.open("a");
    await settled(other);
    one.dismissFriendRequest("incoming:ben:me:1");
    one.markDeletedFriend("ann");
    await settled(one);
    other.dismissFriendRequest("incoming:cem:me:2");
    const dismissed = ["incoming:ben:me:1", "incoming:cem:me:2"];
    expect(await settled(other)).toEqual([["ann"], dismissed]);
    const restarted = start();
    restarted.open("a");
    expect(await settled(restarted)).toEqual([["ann"], dismissed]);
  });

  it("shows what another window of the account changes", async () => {
    const { start } = device();
    const [one, other] = [start(), start()];
    for (const contacts of [one, other]) contacts.open("a");
    await settled(other);
    const end = other.followOthers();
    one.markDeletedFriend("ann");
    expect(await settled(other)).toEqual([["ann"], []]);
    end();
  });

  it("writes with the next change what could not be written", async () => {
    const { files, start } = device();
    const contacts = start();
    contacts.open("a");
    await settled(contacts);
    const { writeText } = files;
    files.writeText = () => Promise.reject(new Error("full"));
    contacts.markDeletedFriend("ann");
    await settled(contacts);
    files.writeText = writeText;
    contacts.markDeletedFriend("ben");
    await settled(contacts);
    const restarted = start();
    restarted.open("a");
    expect(await settled(restarted)).toEqual([["ann", "ben"], []]);
  });

  it("drops the oldest of more than 500 entries", async () => {
    const { start } = device();
    const contacts = start();
    contacts.open("a");
    for (let index = 0; index < 501; index += 1) contacts.dismissFriendRequest(`${index}`);
    const [, dismissed] = await settled(contacts);
    expect([dismissed?.length, dismissed?.[0], dismissed?.at(-1)]).toEqual([500, "1", "500"]);
  });
});
