/*
 * Tests the reading of history windows: the age order of rows, the checks on a pulled answer, and
 * the two requests behind a whole read. The helpers build rows as the service sends them, and a
 * fake transport answers in place of the network.
 */
import { describe, expect, it } from "vitest";
import type { ImLoginRequest } from "../session/state/ImClient";
import { oldestRow, parseMessageWindow, readOpenImMessageWindow } from "./messageWindows";

const recipient = { kind: "user", id: "peer" } as const;
const base64 = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64");

/**
 * A valid row sent by "me" to "peer". sendTime is text here on purpose of the shape test below,
 * which expects the number 5.
 */
const row = (seq: number, change: object = {}) => ({
  clientMsgID: `c${seq}`,
  serverMsgID: `s${seq}`,
  sendID: "me",
  recvID: "peer",
  seq,
  sendTime: "5",
  createTime: 5,
  sessionType: 1,
  contentType: 101,
  content: base64({ content: "你好" }),
  ...change,
});
/**
 * Without content, which is accepted only because deleted rows are dropped before their content is
 * needed.
 */
const deleted = (seq: number) => row(seq, { status: 4, content: undefined });
const pull = (rows: unknown[]) => ({ errCode: 0, data: { msgs: { chat: { Msgs: rows } } } });
/**
 * From 10 to 49 is exactly 40 sequences, the most a window may hold.
 */
const range = { conversationId: "chat", recipient, begin: 10, end: 49 };

it("looks for the oldest row by sequence, then by time, then by id", () => {
  const at = (clientMsgId: string, sequence: number, sentAtMs: number) => ({
    clientMsgId,
    sequence,
    sentAtMs,
  });
  // Four cases: two sequences decide despite the times; a missing sequence leaves it to time;
  // equal sequence and time leave it to the id; at equal times the row without a sequence is the
  // newer.
  expect(oldestRow([at("b", 2, 1), at("a", 1, 9)])?.clientMsgId).toBe("a");
  expect(oldestRow([at("b", 0, 9), at("a", 5, 1)])?.clientMsgId).toBe("a");
  expect(oldestRow([at("b", 3, 1), at("a", 3, 1)])?.clientMsgId).toBe("a");
  expect(oldestRow([at("a", 0, 1), at("b", 3, 1)])?.clientMsgId).toBe("b");
});

describe("a pulled window", () => {
  it("gives rows in the library's own shape, without deleted ones", () => {
    const rows = parseMessageWindow(pull([row(10), deleted(11)]), range, "me");
    expect(rows).toMatchObject([
      { seq: 10, status: 2, sendTime: 5, textElem: { content: "你好" } },
    ]);
  });

  // The first case repeats a sequence with a deleted row, which shows that deleted rows count as
  // seen too. The last two are not strict base64: a line break with wrong padding, and the URL
  // alphabet.
  it.each([
    ["历史消息序号无效。", [row(10), deleted(10)]],
    ["历史消息序号无效。", [row(9)]],
    ["历史消息对象不匹配。", [row(10, { recvID: "other" })]],
    ["历史消息正文缺失。", [row(10, { content: null })]],
    ["消息内容编码无效。", [row(10, { content: "ab\ncd===" })]],
    ["消息内容编码无效。", [row(10, { content: "ab-_" })]],
  ])("refuses with %s", (failure, rows) => {
    expect(() => parseMessageWindow(pull(rows), range, "me")).toThrow(failure);
  });
});

describe("reading a window", () => {
  const request = {
    im: { userId: "me", token: "t" },
    endpoints: { apiUrl: "https://im.example", wsUrl: "wss://im.example" },
    signal: new AbortController().signal,
  } as ImLoginRequest;

  // Collects the request bodies in call order, so bodies[0] asks for the highest sequence and
  // bodies[1] pulls the rows.
  function read(maxSeq: number, rows: unknown[], change: object = {}) {
    const bodies: unknown[] = [];
    const transport = (async (url: string, init: RequestInit) => {
      bodies.push(JSON.parse(String(init.body)));
      const sequences = { errCode: 0, data: { seqs: { chat: { maxSeq } } } };
      return Response.json(url.endsWith("max_seq") ? sequences : pull(rows));
    }) as typeof fetch;
    const window = { ...range, ...change };
    return { bodies, result: readOpenImMessageWindow(window, request, transport, () => {}, "op") };
  }

  it("stops at the end of the chat", async () => {
    const { result, bodies } = read(30, [row(10)]);
    expect(await result).toMatchObject({ begin: 10, end: 30, maxSequence: 30 });
    // The end moves from 49 to 30, so num is 30 - 10 + 1 = 21.
    expect(bodies[1]).toMatchObject({ seqRanges: [{ begin: 10, end: 30, num: 21 }] });
    await expect(read(0, []).result).rejects.toThrow("此处历史消息不可用。");
    // 10 to 50 would be 41 rows.
    await expect(read(99, [], { end: 50 }).result).rejects.toThrow("消息窗口最多40条。");
  });

  it("begins the chat where it was cleared, not where messages were deleted", async () => {
    // A deleted row still fills its place, so begin stays 10; an answer with no rows moves it to
    // 1.
    expect(await read(30, [deleted(10)]).result).toMatchObject({ messages: [], begin: 10 });
    expect(await read(30, []).result).toMatchObject({ messages: [], begin: 1 });
  });

  it("needs the message it was asked to show", async () => {
    const target = { clientMsgId: "c10", serverMsgId: "s10", sequence: 10 };
    await read(30, [row(10)], { target }).result;
    // Same ids and sequence as the target, but a revocation now, so it no longer counts as the
    // message.
    const revoked = row(10, { contentType: 2101, content: base64({ detail: "" }) });
    await expect(read(30, [revoked], { target }).result).rejects.toThrow("原消息已删除、撤回");
  });
});
