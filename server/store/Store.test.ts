import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { MessageRow } from "./records";
import { Store } from "./Store";

let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
});
afterEach(() => rm(dataDir, { recursive: true }));

function everything(store: Store): unknown {
  const { order, tables, messages } = store;
  const rows = Object.entries(tables).map(([name, table]) => [name, [...table.entries()]]);
  const chats = ["a", "b"].map((id) => messages.of(id)?.lastOrder);
  return { order, rows, messages: [...messages.entries()], chats };
}

function message(seq: number, sendID: string): MessageRow {
  const times = { sendTime: seq, createTime: seq };
  const element = { content: `line\n${seq}\u2028\ud83d` };
  const id = `${seq}`;
  return { clientMsgID: id, sendID, senderNickname: "", seq, contentType: 101, element, ...times };
}

test("a restart finds what was saved, rewritten or not", () => {
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const pick = (texts: string) => texts.charAt(random(texts.length));
  let store = new Store(dataDir);
  for (let step = 0; step < 600; step += 1) {
    const chat = pick("ab");
    const changes = [
      () => store.put("friend", pick("xyz"), pick("xyz"), { remark: `${step}`, createTime: step }),
      () => store.drop("friend", pick("xyz"), pick("xyz")),
      () => store.put("message", chat, "", message(store.messages.maxSeq(chat) + 1, pick("xy"))),
      () =>
        store.put("message", chat, "", message(random(store.messages.maxSeq(chat) || 1) + 1, "x")),
      () => store.markRead(chat, pick("xy"), step),
    ];
    changes[random(changes.length)]?.();
    if (random(3) > 0) store.save();
    if (random(100) === 0) store.compact();
    if (random(60) > 0) continue;
    store.close();
    const expected = everything(store);
    store = new Store(dataDir);
    expect(everything(store)).toEqual(expected);
  }
  store.close();
});
