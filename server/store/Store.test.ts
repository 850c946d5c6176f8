import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { copyFile, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
import { afterEach, beforeEach, expect, test } from "vitest";
import { seededRandom } from "../../lib/seededRandom";
import { Database } from "./Database";
import { openStore } from "./openStore";
import type { MessageRow, Tables } from "./records";
import { Store } from "./Store";

const DATA = "accounts-and-messages.sqlite";
const CHATS = ["direct_x_y", "direct_x_z"];
let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
});
afterEach(() => rm(dataDir, { recursive: true }));

/** Without the order of the rows: those that were dropped and came back stand last. */
function everything({ order, tables, messages }: Store) {
  const rows = Object.entries(tables).flatMap(([name, table]) =>
    [...table.entries()].map((row) => JSON.stringify([name, ...row])),
  );
  const chats = CHATS.map((conversationID) => {
    const { maxSeq, lastTime, lastOrder } = messages.chat(conversationID);
    const all = [...messages.seen({ conversationID })];
    const sight = { conversationID, account: "x" };
    const seen = [...messages.seenBack(sight, 7)].map(({ seq }) => seq);
    return { maxSeq, lastTime, lastOrder, all, seen, latest: messages.latest(sight)?.seq };
  });
  return { order, rows: rows.sort(), chats };
}

function message(seq: number, sendID: string): MessageRow {
  const times = { sendTime: seq, createTime: seq };
  const element = { content: `line\n${seq}\u2028` };
  const id = `${seq}`;
  return { clientMsgID: id, sendID, senderNickname: "", seq, contentType: 101, element, ...times };
}

/** Any change of the kinds that there are. */
function changeAnything(store: Store, random: (below: number) => number, step: number): void {
  const pick = (texts: string) => texts.charAt(random(texts.length));
  const chat = CHATS[random(2)] ?? "";
  const { maxSeq } = store.messages.chat(chat);
  const some = random(maxSeq) + 1;
  const known = store.messages.get(chat, some);
  const changes = [
    () => store.put("friend", pick("xyz"), pick("xyz"), { remark: `${step}`, createTime: step }),
    () => store.drop("friend", pick("xyz"), pick("xyz")),
    () => store.put("receipt", pick("xyz"), pick("xyz"), { at: step, answer: step }),
    () => store.messages.add(chat, message(maxSeq + 1, pick("xyz"))),
    () => known && store.messages.change(chat, { ...known, element: { content: `${step}` } }),
    () => store.messages.markRead(chat, pick("xyz"), step),
    () => known && store.messages.hide(chat, "x", [some]),
  ];
  changes[random(changes.length)]?.();
}

test("a restart finds what was saved, and nothing of what was taken back", () => {
  const random = seededRandom(7);
  let store = openStore(dataDir);
  for (let step = 0; step < 1500; step += 1) {
    const before = random(10) === 0 ? everything(store) : undefined;
    for (let count = random(4); count > 0; count -= 1) changeAnything(store, random, step);
    if (before) {
      store.takeBack();
      expect(everything(store)).toEqual(before);
    }
    store.keep();
    if (random(3) === 0) store.save();
    if (random(60) > 0) continue;
    store.save();
    const expected = everything(store);
    store.close();
    store = openStore(dataDir);
    expect(store.order).toBeGreaterThan(expected.order);
    expect(everything(store)).toEqual({ ...expected, order: store.order });
  }
  store.close();
});

test("on a full disk nothing is half done, nothing comes later, and all can be read", () => {
  const random = seededRandom(3);
  const database = new Database(join(dataDir, DATA), () => {});
  const store = new Store(database);
  let failures = 0;
  for (let step = 0; step < 400; step += 1) {
    const before = everything(store);
    const isFull = random(4) === 0;
    database.execute(`PRAGMA max_page_count = ${isFull ? 1 : 1_000_000}`);
    const long = "x".repeat(10_000);
    try {
      for (let count = random(5); count > 0; count -= 1) {
        changeAnything(store, random, step);
        store.keep();
      }
      store.put("block", "x", `${step}`, { createTime: step });
      store.put("instance", "", `${step}`, { instanceId: long, name: "" });
      store.save();
      expect(isFull).toBe(false);
    } catch (error) {
      expect(error).toMatchObject({ code: "ENOSPC" });
      // A request may also go on as if nothing had happened.
      if (step % 2 === 0) store.takeBack();
      else store.keep();
      expect(() => store.save()).toThrow();
      expect(everything(store)).toEqual(before);
      failures += 1;
    }
  }
  expect(failures).toBeGreaterThan(50);
  const last = everything(store);
  store.close();
  const again = openStore(dataDir);
  expect(everything(again)).toEqual({ ...last, order: again.order });
  again.close();
});

/** Another process that works on the data, once it has said something. */
async function elsewhere(script: string): Promise<ChildProcess> {
  const other = spawn(process.execPath, ["--import", "tsx", "-e", script, join(dataDir, DATA)]);
  other.stderr.pipe(process.stderr);
  await once(other.stdout, "data");
  return other;
}

test("one server alone works on a folder, until it lets go or ends in any way", async () => {
  const refusal = `Another server serves the data in ${dataDir}`;
  const first = openStore(dataDir);
  expect(() => openStore(dataDir)).toThrow(refusal);
  first.close();

  const other = await elsewhere(`
    const { dirname } = require("node:path");
    require("./server/store/openStore").openStore(dirname(process.argv[1]));
    console.log("It runs");
    setInterval(() => {}, 1000)`);
  expect(() => openStore(dataDir)).toThrow(refusal);
  other.kill("SIGKILL");
  await once(other, "exit");
  openStore(dataDir).close();
});

test("a server of an earlier version keeps the folder as long as it runs", async () => {
  const facts = await readFile(`/proc/${process.pid}/stat`, "utf8").catch(() => undefined);
  const start = facts?.split(") ").at(-1)?.split(" ")[19] ?? "0";
  const own = join(dataDir, `server.${process.pid}.${start}.lock`);
  await writeFile(own, "");
  expect(() => openStore(dataDir)).toThrow(`as process ${process.pid}`);
  await rm(own);

  // Of one that is gone, and of one whose number a later process has.
  const left = ["server.999999999.0.lock", facts && `server.${process.pid}.1.lock`];
  for (const name of left) if (name) await writeFile(join(dataDir, name), "");
  openStore(dataDir).close();
  expect((await readdir(dataDir)).filter((name) => name.endsWith(".lock"))).toEqual([
    "server.lock",
  ]);
});

test("another program that looks into the data takes nothing of it away", async () => {
  openStore(dataDir).close();
  const store = openStore(dataDir);
  const other = await elsewhere(`
    const file = new (require("libsql"))(process.argv[1]);
    file.exec("SELECT * FROM account");
    file.close();
    console.log("It has looked")`);
  store.put("friend", "x", "y", { remark: "", createTime: 1 });
  store.save();
  // As a power cut would leave it.
  const left = join(dataDir, "left");
  await mkdir(left);
  for (const name of [DATA, `${DATA}-wal`]) await copyFile(join(dataDir, name), join(left, name));
  other.kill();
  store.close();
  const restarted = openStore(left);
  expect(restarted.tables.friend.get("x", "y")).toBeDefined();
  restarted.close();
});

test("a damaged file is named, and stays as it is", async () => {
  const path = join(dataDir, DATA);
  const store = openStore(dataDir);
  for (let step = 0; step < 200; step += 1) {
    store.put("friend", "x", `${step}`, { remark: "y".repeat(100), createTime: step });
  }
  store.close();
  const whole = await readFile(path);
  for (const start of [0, 8192]) {
    const damaged = Buffer.from(whole).fill(7, start, start + whole.length / 2);
    await writeFile(path, damaged);
    expect(() => openStore(dataDir)).toThrow(`${path} is damaged`);
    expect(damaged.equals(await readFile(path))).toBe(true);
  }
});

test("after a power cut that took the last changes, new ones stand behind all that devices know", async () => {
  const store = openStore(dataDir);
  const befriend = () => {
    store.put("friend", "x", "y", { remark: "", createTime: 1 });
    store.save();
  };
  befriend();
  const left = join(dataDir, "left");
  await mkdir(left);
  for (const name of [DATA, `${DATA}-wal`]) await copyFile(join(dataDir, name), join(left, name));
  for (let count = 0; count < 10; count += 1) befriend();
  const known = store.order;
  store.close();
  const restarted = openStore(left);
  expect(restarted.tables.friend.get("x", "y")).toBeDefined();
  expect(restarted.order).toBeGreaterThan(known);
  restarted.close();
});

test("the keeper's tool reads open reports as they are now, whichever version made the file", () => {
  const file = new Sqlite(join(dataDir, DATA));
  file.exec("CREATE VIEW open_reports AS SELECT 'earlier' AS about");
  const store = openStore(dataDir);
  const kind = { kind: "message" };
  // The second part would be a row of its own, and the third erase what stands before it.
  const evidence = "Ben: Buy my ads\n1970|Cem\u009b2K\u001b[2K";
  const report = { target: kind, status: "open", createdAt: 1, evidence };
  const closed = { ...report, status: "resolved" };
  store.put("account", "ann", "", { username: "ann", displayName: "Ann" } as Tables["account"]);
  store.put("report", "ann", "1", { report } as Tables["report"]);
  store.put("report", "ann", "2", { report: closed } as Tables["report"]);
  store.save();
  const reports = file.prepare("SELECT reported, reporter, about FROM open_reports").all([]);
  expect(reports).toEqual([
    {
      reported: "1970-01-01 00:00:00",
      reporter: '"Ann"',
      about: String.raw`"Ben: Buy my ads\n1970|Cem\u009b2K\u001b[2K"`,
    },
  ]);
  file.close();
  store.close();
});
