import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ClientMetric } from "../api/ClientMetrics";
import { type ChatMessage, createReplyReference, type TextMessage } from "../messages/chatMessage";
import { createReadySession, signedIn, text } from "./testing/account";

const input = { conversationId: "chat-peer", recipient: text().recipient, text: "hi" };

/** An operation that a test settles by hand. */
function deferred<Value>() {
  let resolve = (_value: Value) => {};
  let reject = (_failure: unknown) => {};
  const promise = new Promise<Value>((settle, fail) => {
    resolve = settle;
    reject = fail;
  });
  return { promise, resolve, reject };
}

describe("sending a text", () => {
  beforeEach(() => void vi.useFakeTimers({ now: 1_800_000_000_000 }));
  afterEach(() => void vi.useRealTimers());

  it("shows it as sending, then as the service confirmed it", async () => {
    const { im, session } = await createReadySession();
    const statuses: (string | undefined)[] = [];
    session.subscribe(({ messages }) => statuses.push(messages[0]?.status));
    const created: string[] = [];
    const sent = await session.sendText(input, (id) => created.push(id));
    expect(sent).toMatchObject({ status: "server-confirmed", text: "hi", sequence: 1 });
    expect(created).toEqual([sent.clientMsgId]);
    expect(statuses).toEqual([undefined, "sending", "server-confirmed"]);
    expect(im.sent).toEqual(created);
  });

  it.each(["", "  \n ", "x".repeat(20_001)])(
    "refuses an unfit text before creating it",
    async (bad) => {
      const { im, session } = await createReadySession();
      im.createTextMessage = () => Promise.reject(new Error("created"));
      await expect(session.sendText({ ...input, text: bad })).rejects.not.toMatchObject({
        message: "created",
      });
      expect(session.snapshot.messages).toEqual([]);
    },
  );

  it("that failed can be sent again, once", async () => {
    const { im, session } = await createReadySession();
    const send = im.sendText.bind(im);
    im.sendText = () => Promise.reject(new Error("offline"));
    await expect(session.sendText(input)).rejects.toMatchObject({ code: "IM_FAILURE" });
    const failed = session.snapshot.messages[0] as TextMessage;
    expect(failed.status).toBe("failed");
    im.sendText = send;
    const both = await Promise.allSettled([session.retryText(failed), session.retryText(failed)]);
    expect(both.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
    expect(im.sent).toHaveLength(1);
    expect(session.snapshot.messages).toHaveLength(1);
  });

  it("whose answer is lost blocks a second attempt until the first has settled, also without its quote", async () => {
    const { im, session } = await createReadySession();
    im.receive(text());
    const send = im.sendText.bind(im);
    const answer = deferred<void>();
    im.sendText = async (message) => {
      await answer.promise;
      return send(message);
    };
    const replyTo = createReplyReference(text());
    const refused = expect(session.sendText({ ...input, replyTo })).rejects.toMatchObject({
      code: "REQUEST_TIMEOUT",
    });
    await vi.advanceTimersByTimeAsync(15_000);
    await refused;
    const { text: _text, ...revoked } = text();
    im.receive({ ...revoked, kind: "revoked", label: "消息已撤回" });
    const own = () => session.snapshot.messages.filter(({ senderId }) => senderId === "me");
    expect(own()).toMatchObject([{ status: "failed" }]);
    const again = expect(session.retryText(own()[0] as TextMessage)).rejects.toMatchObject({
      message: "上次文字发送结果尚未确认，请等待通讯服务返回。",
    });
    answer.resolve();
    await again;
    expect(own()).toMatchObject([{ status: "server-confirmed" }]);
    expect(im.sent).toHaveLength(1);
  });

  it("is gone without a failure when its chat was cleared before its confirmation came", async () => {
    const { im, session } = await createReadySession();
    const send = im.sendText.bind(im);
    im.sendText = () => Promise.reject(new Error("switched off"));
    await expect(session.sendText(input)).rejects.toThrow();
    im.emit({
      type: "conversations-deleted",
      conversationIds: ["chat-peer"],
      clearedThrough: [{ conversationId: "chat-peer", throughSequence: 1 }],
    });
    im.sendText = send;
    const [failed] = session.snapshot.messages as TextMessage[];
    if (!failed) throw new Error("Cleared before it was confirmed");
    await expect(session.retryText(failed)).resolves.toMatchObject({ sequence: 1 });
    expect(session.snapshot.messages).toEqual([]);
  });

  it.each([
    { name: "the service had confirmed", isConfirmed: true, status: "server-confirmed" },
    { name: "was on its way", isConfirmed: false, status: "failed" },
  ])(
    "keeps its state when a page comes late in which it $name",
    async ({ isConfirmed, status }) => {
      const { im, session } = await createReadySession();
      const page = deferred<{ items: ChatMessage[] }>();
      im.loadHistory = () => page.promise;
      const reading = session.loadHistory({ conversationId: "chat-peer", limit: 20 });
      im.sendText = () => Promise.reject(new Error("offline"));
      await expect(session.sendText(input)).rejects.toThrow();
      const [failed] = session.snapshot.messages as TextMessage[];
      const confirmed = { status: "server-confirmed", serverMsgId: "s", sequence: 1 } as const;
      const read = isConfirmed ? confirmed : { status: "sending" as const };
      page.resolve({ items: [{ ...(failed as TextMessage), ...read }] });
      await reading;
      expect(session.snapshot.messages).toMatchObject([{ status }]);
    },
  );

  it("does not show as being sent when a page says so and nobody sends it", async () => {
    const { im, session } = await createReadySession();
    im.store(text({ senderId: "me", sequence: 0, status: "sending" }));
    await session.loadHistory({ conversationId: "chat-peer", limit: 20 });
    expect(session.snapshot.messages).toMatchObject([{ status: "failed" }]);
  });

  it("counts as sent when its confirmation came as an event", async () => {
    const { im, session } = await createReadySession();
    im.sendText = async (message) => {
      im.receive({ ...message, status: "server-confirmed", serverMsgId: "s", sequence: 1 });
      throw new Error("connection lost");
    };
    await expect(session.sendText(input)).resolves.toMatchObject({ status: "server-confirmed" });
  });

  it("stops with its session and marks nothing failed", async () => {
    const { im, session } = await createReadySession();
    const answer = deferred<ChatMessage>();
    im.sendText = () => answer.promise;
    const refused = expect(session.sendText(input)).rejects.toMatchObject({
      code: "REQUEST_CANCELLED",
    });
    await vi.advanceTimersByTimeAsync(0);
    await session.connect(signedIn());
    await refused;
    answer.resolve(text({ clientMsgId: "own-1" }));
    await vi.advanceTimersByTimeAsync(0);
    expect(session.snapshot.messages).toEqual([]);
  });

  it("quotes the loaded message as it is now", async () => {
    const { im, session } = await createReadySession();
    im.receive(text());
    const { clientMsgId, scopeKey, conversationId, senderId, serverMsgId, sequence, sentAtMs } =
      text();
    const replyTo = {
      ...{ clientMsgId, scopeKey, conversationId, senderId, serverMsgId, sequence, sentAtMs },
      state: "available" as const,
      text: "hello",
    };
    await expect(session.sendText({ ...input, replyTo })).resolves.toMatchObject({ replyTo });
    im.receive(text({ text: "changed", editRevision: 1 }));
    await expect(session.sendText({ ...input, replyTo })).rejects.toMatchObject({
      message: "引用内容与当前原消息不一致。",
    });
  });

  it("that was refused goes alone once its quoted message was taken back, also at the second try", async () => {
    const { im, session } = await createReadySession();
    im.receive(text());
    const replyTo = createReplyReference(text());
    const send = im.sendText.bind(im);
    im.sendText = () => Promise.reject(new Error("refused"));
    const own = () =>
      session.snapshot.messages.filter((row): row is TextMessage => row.senderId === "me");
    await expect(session.sendText({ ...input, replyTo })).rejects.toThrow();
    const { text: _text, ...revoked } = text();
    im.receive({ ...revoked, kind: "revoked", label: "消息已撤回" });
    for (const _try of [1, 2]) {
      await expect(session.retryText(own()[0] as TextMessage)).rejects.toThrow();
      expect(own()).toMatchObject([{ status: "failed", text: "hi" }]);
      expect(own()[0]?.replyTo).toBeUndefined();
    }
    im.sendText = send;
    await session.retryText(own()[0] as TextMessage);
    expect(own()).toMatchObject([{ status: "server-confirmed", text: "hi" }]);
    expect(im.sent).toHaveLength(1);
  });

  it("is measured from the submission on", async () => {
    const samples: ClientMetric[] = [];
    const { im, session } = await createReadySession({
      monotonicNow: () => Date.now(),
      captureMetrics: () => ({ record: (sample) => void samples.push(sample), dispose() {} }),
    });
    await session.connect(signedIn({ clientMetricsProtocol: 1 }));
    im.emitReady();
    const send = im.sendText.bind(im);
    im.sendText = async (message) => {
      await new Promise((resolve) => setTimeout(resolve, 40));
      return send(message);
    };
    const sent = session.sendText(input);
    await vi.advanceTimersByTimeAsync(40);
    await sent;
    expect(samples.map(({ kind, durationMs }) => [kind, durationMs])).toEqual([
      ["sdk-initial-sync", 0],
      ["message-submit", 40],
    ]);
  });
});
