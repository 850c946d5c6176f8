import { copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openStore } from "./openStore";
import type { Store } from "./Store";
import { VERSIONS } from "./versions";

const DATA = "accounts-and-messages.sqlite";
const LOG = `${DATA}-wal`;
const PAGE = 4096;
let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
});
afterEach(() => rm(dataDir, { recursive: true }));

function write(store: Store, from: number, count: number): void {
  for (let seq = from; seq < from + count; seq += 1) {
    const times = { sendTime: seq, createTime: seq };
    const message = { clientMsgID: `${seq}`, sendID: "x", senderNickname: "", contentType: 101 };
    store.messages.add("direct_x_y", { ...message, ...times, seq, element: { content: "Hi" } });
    store.put("friend", "x", `${seq % 5}`, { remark: `${seq}`, createTime: seq });
    store.save();
  }
}

function change(file: string, sql: string): void {
  const tool = new Sqlite(file);
  tool.exec(sql);
  tool.close();
}

test.each([
  { copiedBy: "the tool", later: 0 },
  { copiedBy: "the tool", later: 400 },
  { copiedBy: "hand", later: 400 },
  // Too little for SQLite to see that rows are missing.
  { copiedBy: "hand", later: 1 },
])(
  "after a sudden stop, a copy made by $copiedBy is not mixed with $later later messages",
  async ({ copiedBy, later }) => {
    const path = join(dataDir, DATA);
    const left = join(dataDir, "left");
    await mkdir(left);
    const store = openStore(dataDir);
    write(store, 1, 300);
    const copy = join(left, "copy");
    if (copiedBy === "the tool") change(path, `VACUUM INTO '${copy}'`);
    else {
      change(path, "PRAGMA wal_checkpoint(PASSIVE)");
      await copyFile(path, copy);
    }
    write(store, 301, later);
    change(path, "PRAGMA wal_checkpoint(PASSIVE)");
    write(store, 301 + later, 2);
    for (const name of [DATA, LOG]) await copyFile(join(dataDir, name), join(left, name));
    store.close();

    const whole = await readFile(join(left, DATA));
    await copyFile(copy, join(left, DATA));
    const bytes = async () =>
      Buffer.concat([await readFile(join(left, DATA)), await readFile(join(left, LOG))]);
    const before = await bytes();
    expect(() => openStore(left)).toThrow(/-wal/);
    expect(before.equals(await bytes())).toBe(true);

    // Nothing is lost: the right file makes it whole again, and so does the copy alone.
    await writeFile(join(left, DATA), whole);
    const restarted = openStore(left);
    expect(restarted.messages.chat("direct_x_y").maxSeq).toBe(302 + later);
    restarted.close();
    const alone = join(left, "alone");
    await mkdir(alone);
    await copyFile(copy, join(alone, DATA));
    const putBack = openStore(alone);
    expect(putBack.messages.chat("direct_x_y").maxSeq).toBe(300);
    putBack.close();
  },
);

test("a copy from before the first start of this version is not mixed with what came since", async () => {
  const path = join(dataDir, DATA);
  const left = join(dataDir, "left");
  await mkdir(left);
  let store = openStore(dataDir);
  write(store, 1, 300);
  store.close();
  const all = "PRAGMA wal_checkpoint(TRUNCATE)";
  change(path, `DROP TABLE whole; PRAGMA user_version = 0; ${all}`);
  await copyFile(path, join(left, DATA));
  // The earlier version goes on for a while.
  change(path, `UPDATE position SET last = last + 1; ${all}`);
  store = openStore(dataDir);
  write(store, 301, 1);
  await copyFile(join(dataDir, LOG), join(left, LOG));
  store.close();
  expect(() => openStore(left)).toThrow("do not belong together");
});

test("a copy from before a long upgrade is not mixed with what came since", async () => {
  const path = join(dataDir, DATA);
  const left = join(dataDir, "left");
  await mkdir(left);
  let store = openStore(dataDir);
  write(store, 1, 300);
  store.close();
  await copyFile(path, join(left, DATA));
  // So much that SQLite has it in the main file at once, and begins the write-ahead log anew.
  VERSIONS.push("CREATE TABLE long AS SELECT zeroblob(40000000) AS row");
  try {
    store = openStore(dataDir);
    write(store, 301, 1);
    await copyFile(join(dataDir, LOG), join(left, LOG));
    store.close();
    expect(() => openStore(left)).toThrow("do not belong together");
  } finally {
    VERSIONS.pop();
  }
});

test("a start that was cut off while SQLite prepared a copy goes on", async () => {
  const path = join(dataDir, DATA);
  const store = openStore(dataDir);
  write(store, 1, 300);
  const copy = join(dataDir, "copy");
  change(path, `VACUUM INTO '${copy}'`);
  store.close();
  const left = join(dataDir, "left");
  await mkdir(left);
  const tool = new Sqlite(copy);
  // Too little room in memory, so that half of it is in the file before it ends.
  tool.exec("PRAGMA cache_size = 1; BEGIN; UPDATE message SET nickname = 'half done'");
  for (const end of ["", "-journal"]) await copyFile(copy + end, join(left, DATA + end));
  tool.close();
  const restarted = openStore(left);
  const [first] = restarted.messages.seen({ conversationID: "direct_x_y" });
  expect(first?.senderNickname).toBe("");
  restarted.close();
});

test("old damage keeps nobody out after a sudden stop, unless the files may not belong together", async () => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  const path = join(dataDir, DATA);
  let store = openStore(dataDir);
  write(store, 1, 300);
  store.close();
  const file = await readFile(path);
  const at = file.indexOf('{"content":"Hi"}');
  await writeFile(path, file.fill(0x5a, at - (at % PAGE), at - (at % PAGE) + PAGE));
  store = openStore(dataDir);
  store.put("friend", "x", "new", { remark: "", createTime: 1 });
  store.save();
  const left = join(dataDir, "left");
  await mkdir(left);
  for (const name of [DATA, LOG]) await copyFile(join(dataDir, name), join(left, name));
  // As servers left it before there were versions.
  change(path, "DROP TABLE whole; PRAGMA user_version = 0");
  const older = join(dataDir, "older");
  await mkdir(older);
  for (const name of [DATA, LOG]) await copyFile(join(dataDir, name), join(older, name));
  store.close();

  const restarted = openStore(left);
  expect(restarted.tables.friend.get("x", "new")).toBeDefined();
  expect(told.mock.calls).toEqual([[expect.stringMatching(/^The data file is damaged/)]]);
  restarted.close();
  expect(() => openStore(older)).toThrow(`${join(older, DATA)} is damaged`);
  told.mockRestore();
});

test("a folder that lost its data file is not begun anew", async () => {
  await writeFile(join(dataDir, "signing.key"), "key");
  expect(() => openStore(dataDir)).toThrow(`${join(dataDir, DATA)} is missing or empty`);
  await rm(join(dataDir, "signing.key"));
  await writeFile(join(dataDir, LOG), "changes");
  expect(() => openStore(dataDir)).toThrow(`${join(dataDir, DATA)} is missing or empty`);
  expect(await readFile(join(dataDir, LOG), "utf8")).toBe("changes");
});
