import { mkdtemp, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as turn } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { seededRandom } from "../../lib/seededRandom";
import type { MessageRow } from "./records";
import type { Store } from "./Store";

const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock("node:fs", async (original) => {
  const fs = await original<typeof import("node:fs")>();
  const writeSync = ((file: number, bytes: Buffer, from: number, length: number, at: number) => {
    if (!disk.isFull) return fs.writeSync(file, bytes, from, length, at);
    // As much as still goes in.
    if (length > 1) return fs.writeSync(file, bytes, from, length >> 1, at);
    throw Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
  }) as typeof fs.writeSync;
  return { ...fs, writeSync };
});

const DATA = "accounts-and-messages.jsonl";
let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
});
afterEach(async () => {
  disk.isFull = false;
  await rm(dataDir, { recursive: true });
});

function everything({ order, tables, messages }: Store) {
  const rows = Object.entries(tables).flatMap(([name, table]) =>
    [...table.entries()].map((row) => JSON.stringify([name, ...row])),
  );
  return { order, rows, messages: ["a", "b"].map((chat) => [...messages.rows(chat)]) };
}

function message(seq: number, sendID: string): MessageRow {
  const times = { sendTime: seq, createTime: seq };
  const element = { content: `line\n${seq}\u2028\ud83d` };
  const id = `${seq}`;
  return { clientMsgID: id, sendID, senderNickname: "", seq, contentType: 101, element, ...times };
}

/** Any change of the kinds that there are. */
function changeAnything(store: Store, random: (below: number) => number, step: number): void {
  const pick = (texts: string) => texts.charAt(random(texts.length));
  const chat = pick("ab");
  const changes = [
    () => store.put("friend", pick("xyz"), pick("xyz"), { remark: `${step}`, createTime: step }),
    () => store.drop("friend", pick("xyz"), pick("xyz")),
    () => store.messages.put(chat, message(store.messages.maxSeq(chat) + 1, pick("xy"))),
    () => store.messages.put(chat, message(random(store.messages.maxSeq(chat) || 1) + 1, "x")),
    () => store.markRead(chat, pick("xy"), step),
  ];
  changes[random(changes.length)]?.();
}

test("a restart finds what was saved, also when the file was written anew meanwhile", async () => {
  const random = seededRandom(7);
  let store = openStore(dataDir);
  for (let step = 0; step < 1500; step += 1) {
    changeAnything(store, random, step);
    if (random(3) > 0) store.save();
    if (random(40) === 0) {
      store.save();
      void store.rewrite();
    }
    if (random(3) === 0) await turn();
    if (random(60) > 0) continue;
    store.close();
    const expected = everything(store);
    store = openStore(dataDir);
    expect(everything(store)).toEqual(expected);
  }
  store.close();
  expect(await readdir(dataDir)).toEqual([DATA]);
});

test("on a full disk nothing is half done, and nothing comes later", () => {
  const random = seededRandom(3);
  const store = openStore(dataDir);
  // Rows that were dropped and came back stand last.
  const state = (of = store) => ({ ...everything(of), rows: everything(of).rows.sort() });
  for (let step = 0; step < 400; step += 1) {
    const before = state();
    disk.isFull = random(4) === 0;
    store.put("block", "x", "y", { createTime: step });
    for (let count = random(5); count > 0; count -= 1) changeAnything(store, random, step);
    if (disk.isFull) {
      expect(() => store.save()).toThrow("no space");
      expect(state()).toEqual(before);
    } else store.save();
    disk.isFull = false;
  }
  const last = state();
  store.close();
  const again = openStore(dataDir);
  expect(state(again)).toEqual(last);
  again.close();
});

test("a second server on the same folder is refused; one that is gone holds nothing", async () => {
  const first = openStore(dataDir);
  expect(() => openStore(dataDir)).toThrow(`Process ${process.pid} serves the data in ${dataDir}`);
  const [own = ""] = (await readdir(dataDir)).filter((name) => name.endsWith(".lock"));
  first.close();
  expect(await readdir(dataDir)).toEqual([DATA]);

  // The same process number, but another process began with it.
  const [, pid, start] = own.split(".");
  const parent = await readFile(`/proc/${process.ppid}/stat`, "utf8").catch(() => undefined);
  await writeFile(join(dataDir, `server.${process.ppid}.1.lock`), "");
  await writeFile(join(dataDir, `server.${pid}.${Number(start) + 1}.lock`), "");
  if (parent) openStore(dataDir).close();
  expect(await readdir(dataDir)).toEqual([DATA]);
});

test("a damaged line is named; without it everything else is there", async () => {
  const path = join(dataDir, DATA);
  const store = openStore(dataDir);
  for (const seq of [1, 2, 3]) {
    store.put("message", "a", "", message(seq, "x"));
    store.save();
  }
  store.close();
  const lines = (await readFile(path, "utf8")).split("\n");
  await writeFile(path, lines.with(1, lines[1]?.replace('"c"', "") ?? "").join("\n"));
  expect(() => openStore(dataDir)).toThrow(`Line 2 of ${path} is damaged`);

  await writeFile(path, lines.toSpliced(1, 1).join("\n"));
  const rest = openStore(dataDir);
  expect(rest.messages.rows("a").map(({ clientMsgID }) => clientMsgID)).toEqual(["1", "", "3"]);
  expect(rest.markRead("a", "y", 9).map(({ seq }) => seq)).toEqual([1, 3]);
  rest.close();
});

test("the file of earlier versions is taken over, and what is outdated goes", async () => {
  const first = openStore(dataDir);
  const icon = "x".repeat(60_000);
  const folders = Array.from({ length: 10 }, (_, id) => ({
    id: `${id}`,
    name: "",
    icon,
    targets: [],
  }));
  for (let revision = 1; revision <= 10; revision += 1) {
    first.put("organization", "ann", "", { revision, folders, notes: [] });
    first.save();
  }
  expect(await readdir(dataDir)).toContain(`${DATA}.new`);
  await first.rewrite();
  first.close();
  expect((await readFile(join(dataDir, DATA))).length).toBeLessThan(3_000_000);

  await rename(join(dataDir, DATA), join(dataDir, "server.log"));
  const store = openStore(dataDir);
  expect(store.tables.organization.get("ann")?.revision).toBe(10);
  store.close();
  expect(await readdir(dataDir)).toEqual([DATA]);
});
