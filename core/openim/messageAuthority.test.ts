import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ChatMessage, TextMessage } from "../messages/chatMessage";
import { text } from "../messages/messageFixtures";
import {
  authoritativeMessageUpdates,
  authorityRecentSequenceRanges,
  authoritySequenceRanges,
} from "./authorityUpdates";
import { MessageAuthorityProjection } from "./MessageAuthorityProjection";
import { MessageAuthoritySession } from "./MessageAuthoritySession";

function own(sequence: number, change: Partial<TextMessage> = {}): TextMessage {
  return text({
    conversationId: "A",
    clientMsgId: `c${sequence}`,
    serverMsgId: `s${sequence}`,
    senderId: "me",
    sequence,
    ...change,
  });
}

/** The service's row of a message with the home server's record of it. */
function row(message: ChatMessage, meta: object | undefined, change: object = {}) {
  const velmarMessageMeta = { schemaVersion: 1, editRevision: 0, ...meta };
  return {
    clientMsgID: message.clientMsgId,
    serverMsgID: message.serverMsgId,
    sendID: message.senderId,
    recvID: message.recipient.id,
    seq: String(message.sequence),
    sessionType: 1,
    contentType: 101,
    attachedInfo: JSON.stringify(meta ? { velmarMessageMeta } : {}),
    ...change,
  };
}

const response = (rows: unknown[], conversationId = "A") => ({
  errCode: 0,
  data: { msgs: { [conversationId]: { Msgs: rows } } },
});

it("asks for runs of sequences, and at most for the latest hundred", () => {
  const messages = [9, 5, 7, 6, 0, 5].map((sequence) => own(sequence));
  expect(authoritySequenceRanges(messages)).toEqual([
    { conversationID: "A", begin: 5, end: 7, num: 3 },
    { conversationID: "A", begin: 9, end: 9, num: 1 },
  ]);
  const latest = (maxSeq: number) =>
    authorityRecentSequenceRanges({ errCode: 0, data: { seqs: { A: { maxSeq } } } }, "A");
  expect(latest(150)).toEqual([{ conversationID: "A", begin: 51, end: 150, num: 100 }]);
  expect(latest(30)).toMatchObject([{ begin: 1, end: 30 }]);
  expect(latest(0)).toEqual([]);
});

describe("updates", () => {
  const message = own(5);
  const update = (...rows: unknown[]) => authoritativeMessageUpdates(response(rows), [message]);

  it("apply an edit, a reading and a revocation", () => {
    const edit = { editRevision: 2, editedAtMs: 9, lastOperationId: "op", text: "new" };
    expect(update(row(message, edit))).toMatchObject([
      { text: "new", editRevision: 2, editedAtMs: 9, editOperationId: "op" },
    ]);
    expect(update(row(message, { firstReadAtMs: 7 }, { isRead: true }))).toMatchObject([
      { isRead: true, readAtMs: 7 },
    ]);
    expect(update(row(message, { firstReadAtMs: 7 }))[0]).not.toHaveProperty("readAtMs");
    expect(update(row(message, undefined, { contentType: 2101 }))).toMatchObject([
      { kind: "revoked" },
    ]);
  });

  it("need exactly one row of that very message", () => {
    expect(update(row(message, {}), row(message, {}))).toEqual([]);
    expect(update(row(message, {}, { serverMsgID: "other" }))).toEqual([]);
    expect(update(row(message, {}, { sendID: "other" }))).toEqual([]);
  });

  it.each([
    [row(message, undefined), "服务器尚未返回消息权威元数据。"],
    [row(message, { schemaVersion: 2 }), "消息权威元数据格式无效，请重新同步。"],
    [row(message, { more: 1 }), "消息权威元数据格式无效，请重新同步。"],
  ])("fail without a valid record (%#)", (broken, failure) => {
    expect(() => update(broken)).toThrow(failure);
  });
});

describe("the projection", () => {
  it("looks at the open chat every other time and at the others in turn", () => {
    const projection = new MessageAuthorityProjection();
    for (const conversationId of ["C", "A", "B"]) {
      projection.remember(own(1, { conversationId }));
    }
    projection.activate("A");
    const polled = Array.from({ length: 6 }, () => projection.targets()[0]?.conversationId);
    expect(polled).toEqual(["A", "B", "A", "C", "A", "B"]);
  });

  it("covers a long chat page by page", () => {
    const projection = new MessageAuthorityProjection();
    for (let sequence = 1; sequence <= 250; sequence += 1) projection.remember(own(sequence));
    const pages = Array.from({ length: 3 }, () =>
      projection.targets().map((target) => target.sequence),
    );
    expect(pages.map((page) => [page[0], page.at(-1), page.length])).toEqual([
      [1, 100, 100],
      [101, 200, 100],
      [201, 50, 100],
    ]);
  });

  it("gives up messages of other chats first, then the oldest of the open one", () => {
    const projection = new MessageAuthorityProjection();
    projection.activate("A");
    projection.remember(own(1));
    projection.remember(own(1, { conversationId: "B" }));
    for (let sequence = 2; sequence <= 512; sequence += 1) projection.remember(own(sequence));
    expect(projection.get("A", "c1")).toBeDefined();
    expect(projection.get("B", "c1")).toBeUndefined();
    // Scrolling back brings older ones: the newest stay.
    for (let sequence = 1000; sequence > 600; sequence -= 1) projection.remember(own(sequence));
    expect(projection.get("A", "c1000")).toBeDefined();
    expect(projection.get("A", "c512")).toBeDefined();
    expect(projection.get("A", "c1")).toBeUndefined();
  });
});

describe("the session", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  function create(
    read: (targets: readonly ChatMessage[]) => Promise<unknown>,
    applied: () => void = () => {},
  ) {
    const told: string[] = [];
    const session = new MessageAuthoritySession({
      enabled: true,
      ownUserId: "me",
      read,
      assertCurrent: () => {},
      canPoll: () => true,
      apply: (updates) => {
        told.push(`apply ${updates.length}`);
        applied();
      },
      onError: () => told.push("error"),
      onRecovered: () => told.push("recovered"),
    });
    return { session, told };
  }

  it("tells of a failed poll once, and of the recovery once", async () => {
    const message = own(1);
    const read = vi
      .fn(async () => response([row(message, {})]))
      .mockRejectedValueOnce(new Error("first"))
      .mockRejectedValueOnce(new Error("second"));
    const { session, told } = create(read);
    session.projection.remember(message);
    session.start();
    await vi.advanceTimersByTimeAsync(20_000);
    expect(told).toEqual(["error", "apply 1", "recovered", "apply 0"]);
    session.dispose();
    await vi.advanceTimersByTimeAsync(20_000);
    expect(read).toHaveBeenCalledTimes(4);
  });

  it("reads the open chat whole after a notice, its newest messages first", async () => {
    const read = vi.fn(async (_targets: readonly ChatMessage[]) => response([]));
    const { session } = create(read);
    session.projection.remember(own(1, { conversationId: "B" }));
    // Opened before and loaded: they come back from the screen.
    session.view(
      "A",
      Array.from({ length: 250 }, (_, index) => own(index + 1)),
    );
    await vi.advanceTimersByTimeAsync(1);
    read.mockClear();
    session.notice();
    await vi.advanceTimersByTimeAsync(1);
    const sequences = read.mock.calls.map(([targets]) => targets.map(({ sequence }) => sequence));
    expect(sequences.map((page) => [page[0], page.at(-1)])).toEqual([
      [250, 151],
      [150, 51],
      [50, 1],
    ]);
  });

  it("brings a page up to date that has no room in the projection", async () => {
    const page = [own(1), own(2)];
    const edit = { editRevision: 1, text: "new" };
    const { session } = create(async () => response(page.map((message) => row(message, edit))));
    session.view(
      "A",
      Array.from({ length: 512 }, (_, index) => own(index + 10)),
    );
    await vi.advanceTimersByTimeAsync(1);
    for (const message of page) session.projection.remember(message);
    expect(await session.refresh(page)).toMatchObject([{ text: "new" }, { text: "new" }]);
  });

  it("lets a history page share a running poll, with what follows from that", async () => {
    const message = own(1);
    const read = vi.fn(async () => response([row(message, { editRevision: 1, text: "new" })]));
    const { session } = create(read, () => {
      // As a quote follows the edit of what it quotes.
      session.projection.remember(own(1, { editRevision: 1, text: "new", senderName: "Ann" }));
    });
    session.projection.remember(message);
    session.invalidate();
    const updates = await session.refresh([message], { reuseInFlightPoll: true });
    expect(updates).toMatchObject([{ text: "new", senderName: "Ann" }]);
    expect(read).toHaveBeenCalledTimes(1);
  });

  it("applies nothing to a message that was forgotten meanwhile", async () => {
    const message = own(1);
    const { session } = create(async () => {
      session.projection.forget("A", "c1");
      return response([row(message, { editRevision: 1, text: "new" })]);
    });
    session.projection.remember(message);
    expect(await session.refresh([message])).toEqual([]);
  });
});
