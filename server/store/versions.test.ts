import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openStore } from "./openStore";
import type { Tables } from "./records";
import type { Store } from "./Store";
import { VERSIONS } from "./versions";

let dataDir: string;
let path: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
  path = join(dataDir, "accounts-and-messages.sqlite");
});
afterEach(() => rm(dataDir, { recursive: true }));

/** A folder as servers of that version left it; those from before there were versions also lacked a table. */
function leaveFolder(version: number, write: (store: Store) => void): void {
  const store = openStore(dataDir);
  write(store);
  store.close();
  const file = new Sqlite(path);
  if (version === 0) file.exec("DROP TABLE whole");
  file.exec(`PRAGMA user_version = ${version}`);
  file.close();
}

const friend = (createTime: number) => ({ remark: "", createTime });

function writeSome(store: Store): void {
  const times = { sendTime: 1, createTime: 1 };
  const message = { clientMsgID: "1", sendID: "x", senderNickname: "", seq: 1, contentType: 101 };
  store.messages.add("direct_x_y", { ...message, ...times, element: { content: "Hi" } });
  store.put("friend", "x", "y", friend(1));
  store.put("friend", "y", "x", friend(1));
  store.put("group", "g", "", { groupName: "Garden" } as Tables["group"]);
  store.put("account", "x", "", { username: "ann", displayName: "Ann" } as Tables["account"]);
}

test.each([undefined, 0, 1, VERSIONS.length])(
  "a further step finds all tables in a folder of version %s, and an earlier server leaves it alone",
  async (version) => {
    if (version !== undefined) leaveFolder(version, writeSome);
    VERSIONS.push(`
      ALTER TABLE message ADD COLUMN colour TEXT NOT NULL DEFAULT 'blue';
      UPDATE friend SET row = json_set(row, '$.remark', 'changed');
      UPDATE "group" SET row = json_set(row, '$.groupName', 'changed');
      UPDATE account SET row = json_set(row, '$.displayName', 'changed')`);
    try {
      let store = openStore(dataDir);
      if (version === undefined) writeSome(store);
      store.close();
      store = openStore(dataDir);
      const { friend, group, account } = store.tables;
      const names = [
        friend.get("x", "y")?.remark,
        group.get("g")?.groupName,
        account.get("x")?.displayName,
      ];
      const isNew = version === undefined;
      expect(names).toEqual(isNew ? ["", "Garden", "Ann"] : ["changed", "changed", "changed"]);
      expect(store.messages.get("direct_x_y", 1)?.element).toEqual({ content: "Hi" });
      store.close();
    } finally {
      VERSIONS.pop();
    }
    const before = await readFile(path);
    expect(() => openStore(dataDir)).toThrow(`${path} was written by a newer version`);
    expect(before.equals(await readFile(path))).toBe(true);
  },
);

test.each([0, 1])("what servers of version %s left of friendships is mended", (version) => {
  const request = (createTime: number, handleResult = 0) => ({
    reqMsg: "It's me",
    createTime,
    handleResult,
    handleMsg: "",
    handleTime: 0,
  });
  leaveFolder(version, (store) => {
    // Ann and Ben are friends. Cem and Dia each ended it with Ann, and Dia has asked again since.
    for (const other of ["ben", "cem", "dia"]) store.put("friend", "ann", other, friend(5));
    store.put("friend", "ben", "ann", friend(5));
    store.put("friendApplication", "ben", "ann", request(5));
    store.put("friendApplication", "cem", "ann", request(4));
    store.put("friendApplication", "dia", "ann", request(6));
    store.put("friendApplication", "ann", "cem", request(4, -1));
  });
  const store = openStore(dataDir);
  const { friend: friends, friendApplication } = store.tables;
  expect([...friends.entries()].map(([own, other]) => [own, other])).toEqual([
    ["ann", "ben"],
    ["ben", "ann"],
  ]);
  expect(
    [...friendApplication.entries()].map(([from, , { order: _, ...row }]) => [from, row]),
  ).toEqual([
    ["ben", request(5, 1)],
    ["cem", request(4, 1)],
    ["dia", request(6)],
    ["ann", request(4, -1)],
  ]);
  store.close();
});

test("what was saved of a damaged file without its version starts as well", () => {
  leaveFolder(VERSIONS.length, writeSome);
  const file = new Sqlite(path);
  file.exec("PRAGMA user_version = 0");
  file.close();
  const store = openStore(dataDir);
  expect(store.tables.friend.get("x", "y")).toBeDefined();
  store.close();
});

test("a damaged row is told of as damage also where a step meets it first", () => {
  leaveFolder(1, (store) => store.put("friendApplication", "x", "y", {} as never));
  const file = new Sqlite(path);
  file.exec("UPDATE friendApplication SET row = 'ZZZZ'");
  file.close();
  expect(() => openStore(dataDir)).toThrow(`${path} is damaged`);
});
