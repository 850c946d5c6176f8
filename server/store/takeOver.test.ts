import { mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openStore } from "./openStore";

const LOG = "accounts-and-messages.jsonl";
let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
});
afterEach(() => rm(dataDir, { recursive: true }));

function message(seq: number, sendID: string, more = {}) {
  const times = { sendTime: seq * 10, createTime: seq * 10 };
  const element = { content: `${seq}` };
  const id = `m${seq}`;
  return {
    clientMsgID: id,
    sendID,
    senderNickname: "",
    contentType: 101,
    seq,
    element,
    ...times,
    ...more,
  };
}

/** Asked by x, and accepted with a request of z's own; then z ended it, on one side alone. */
const request = { reqMsg: "", createTime: 1, handleResult: 0, handleMsg: "", handleTime: 0 };
const half = { remark: "", createTime: 2 };
const view = { isPinned: true, recvMsgOpt: 0, readSeq: 3, minSeq: 0, deleted: [1] };
const member = { nickname: "", roleLevel: 20, joinTime: 25, muteEndTime: 0, sinceMs: 0 };
const chat = (row: object) => ["message", "direct_x_y", "", row];
/** As the log was after it had been written anew, with some changes since. */
const LINES = [
  [4, ["friend", "x", "y", { remark: "Why", createTime: 1 }]],
  [9, ["view", "x", "direct_x_y", view]],
  [10, ["friendApplication", "z", "x", request], ["friend", "x", "z", half]],
  [30, ["member", "g", "x", member]],
  [2, chat(message(1, "x", { readAt: 77, readOrder: 7 }))],
  [6, chat(message(2, "x", { readAt: 77, readOrder: 7, born: 3, edit: { revision: 1 } }))],
  // What is left of a line that somebody had taken out.
  [5, chat(message(3, "", { clientMsgID: "", contentType: 0 }))],
  [8, chat(message(4, "x"))],
  [11, ["message", "group_g", "", message(1, "x", { contentType: 1501 })]],
  [12, ["message", "group_g", "", message(3, "x", { contentType: 1509 })]],
  [40],
  [41, ["read", "direct_x_y", "y", { through: 4, at: 99 }]],
  [42, ["view", "x", "direct_x_y", { ...view, deleted: [1, 4] }], ["friend", "x", "y", null]],
].map(([o, ...c]) => JSON.stringify({ o, c }));

test.each([LOG, "server.log"])("what an earlier version kept in %s is taken over", async (name) => {
  await writeFile(join(dataDir, name), `${LINES.join("\n")}\n{"o":43,"c":[["friend","x","z",{"re`);
  openStore(dataDir).close();
  const files = await readdir(dataDir);
  expect(files).toContain("accounts-and-messages.taken-over.jsonl");
  expect(files).not.toContain(name);

  const store = openStore(dataDir);
  const { deleted: _, ...kept } = view;
  expect(store.order).toBeGreaterThan(42);
  expect([...store.tables.friend.entries()]).toEqual([]);
  expect(store.tables.friendApplication.get("z", "x")?.handleResult).toBe(1);
  expect(store.tables.view.get("x", "direct_x_y")).toEqual({ ...kept, order: 42 });
  // The first notice after the joining tells of it.
  expect(store.tables.member.get("g", "x")).toEqual({ ...member, joined: 12, order: 30 });
  const everything = { conversationID: "direct_x_y" };
  expect([...store.messages.seen(everything)]).toEqual([
    message(1, "x", { readAt: 77, born: 2, order: 2 }),
    message(2, "x", { readAt: 77, born: 3, order: 6, edit: { revision: 1 } }),
    message(4, "x", { readAt: 99, born: 8, order: 8 }),
  ]);
  const seen = [...store.messages.seen({ ...everything, account: "x" })];
  expect(seen.map(({ seq }) => seq)).toEqual([2]);
  expect(store.messages.readSince("direct_x_y", "x", 7)).toEqual([
    { firstSeq: 3, lastSeq: 4, at: 99 },
  ]);
  store.close();

  // Whoever puts it back has to know that this changes nothing.
  await writeFile(join(dataDir, name), LINES.join("\n"));
  const logged = vi.spyOn(console, "log").mockImplementation(() => {});
  openStore(dataDir).close();
  expect(logged.mock.calls).toEqual([[expect.stringMatching(`${name} .* not read`)]]);
  logged.mockRestore();
});

test("a damaged line is named, and the file stays as it is", async () => {
  await writeFile(join(dataDir, LOG), `${LINES.with(2, '{"o":30,"c"').join("\n")}\n`);
  expect(() => openStore(dataDir)).toThrow(`Line 3 of ${join(dataDir, LOG)} is damaged`);
  expect(await readdir(dataDir)).toEqual([LOG, "server.lock"]);
  await writeFile(join(dataDir, LOG), `${LINES.toSpliced(2, 1).join("\n")}\n`);
  const store = openStore(dataDir);
  expect(store.order).toBeGreaterThan(42);
  store.close();
});
