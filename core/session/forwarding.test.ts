import { describe, expect, it, vi } from "vitest";
import type { ChatMessage } from "../messages/chatMessage";
import { imageMessage } from "../messages/messageFixtures";
import { type ForwardOptions, forwardMessages, sortMessagesForForward } from "./forwarding";
import type { SessionController } from "./SessionController";
import type { SessionControllerOptions } from "./state/SessionSnapshot";
import { createReadySession, INSTANCE_ID, SCOPE_KEY, text } from "./testing/account";
import type { FakeImClient } from "./testing/FakeImClient";

const bob = { id: "chat-bob", recipient: { kind: "user", id: "bob" } } as const;
const numbered = (sequence: number, fields = {}) =>
  text({ clientMsgId: `m${sequence}`, sequence, sentAtMs: sequence * 1000, ...fields });

function picture(): ChatMessage {
  const image = { ...imageMessage({}).image, instanceId: INSTANCE_ID };
  return imageMessage({
    scopeKey: SCOPE_KEY,
    conversationId: "chat-peer",
    clientMsgId: "picture",
    sentAtMs: 9000,
    sequence: 9,
    image: image as ReturnType<typeof imageMessage>["image"],
  });
}

/** The home server's upload of one picture for a chat. */
function uploads(log: string[]): ForwardOptions["api"] {
  const api: Partial<ForwardOptions["api"]> = {
    async preparePrivateImage(input) {
      log.push(`prepare ${JSON.stringify(input)}`);
      return { mediaId: "33333333-3333-4333-8333-333333333333", uploadExpiresAtMs: 1 };
    },
    async uploadPrivateImage(mediaId) {
      const { image } = picture() as ReturnType<typeof imageMessage>;
      return { ...image, mediaId, ownerUserId: "me", recipientUserId: "bob" } as typeof image;
    },
    async retainPrivateImage(mediaId) {
      log.push(`retain ${mediaId}`);
    },
  };
  return api as ForwardOptions["api"];
}

async function createForwarding(options: SessionControllerOptions = {}) {
  const { im, session } = await createReadySession(options, (service) => {
    service.addChat({ id: "chat-peer" });
    service.addChat({ id: "chat-bob" });
  });
  const log: string[] = [];
  const forward = (messages: ChatMessage[], changes: Partial<ForwardOptions> = {}) =>
    forwardMessages(
      {
        api: uploads(log),
        session,
        target: bob,
        messages,
        scopeKey: SCOPE_KEY,
        generation: session.snapshot.generation,
        signal: new AbortController().signal,
        ...changes,
      },
      async () => new Uint8Array(5),
      () => "44444444-4444-4444-8444-444444444444",
    );
  return { im, session, log, forward };
}

const arrived = (im: FakeImClient) =>
  im.messages.flatMap((row) =>
    row.conversationId === bob.id && row.kind === "text" ? row.text : [],
  );
const loaded = (session: SessionController) => session.snapshot.messages;

describe("forwarding", () => {
  it("takes confirmed content once, by sequence, the unnumbered last", () => {
    const chosen = [
      numbered(3),
      numbered(5, { sequence: 0, sentAtMs: 1 }),
      numbered(1),
      numbered(3),
      numbered(2, { status: "failed" }),
    ];
    expect(sortMessagesForForward(chosen).map(({ clientMsgId }) => clientMsgId)).toEqual([
      "m1",
      "m3",
      "m5",
    ]);
  });

  it("sends texts as they are now, and goes on after one that was revoked", async () => {
    const { im, session, forward } = await createForwarding();
    im.receive(numbered(1), numbered(2), numbered(3));
    const chosen = [...loaded(session)];
    im.receive(numbered(1, { text: "edited", editRevision: 1 }));
    const { text: _text, ...revoked } = numbered(2);
    im.receive({ ...revoked, kind: "revoked", label: "消息已撤回" });
    const progress: number[] = [];
    const result = await forward(chosen, { onProgress: (done) => progress.push(done) });
    expect(result).toMatchObject({
      sent: 2,
      failed: 1,
      cancelled: false,
      lastError: { message: "原消息已不可用，请重新查看聊天。" },
    });
    expect(arrived(im)).toEqual(["edited", "hello"]);
    expect(progress).toEqual([1, 2, 3]);
  });

  it("uploads a picture anew for the chat it goes to", async () => {
    const { im, session, log, forward } = await createForwarding();
    im.receive(picture());
    await expect(forward([...loaded(session)])).resolves.toMatchObject({ sent: 1, failed: 0 });
    expect(log).toEqual([
      'prepare {"recipientUserId":"bob","clientUploadId":"44444444-4444-4444-8444-444444444444","byteLength":5,"contentType":"image/webp"}',
      "retain 33333333-3333-4333-8333-333333333333",
    ]);
    const group = { id: "chat-g1", recipient: { kind: "group", id: "g1" } } as const;
    const first = loaded(session).slice(0, 1);
    await expect(forward(first, { target: group })).resolves.toMatchObject({
      failed: 1,
      lastError: { message: "当前服务器暂不支持向群组转发媒体消息。" },
    });
  });

  it.each([
    ["broke", 5],
    ["broke", 60],
    ["stalled", 60],
  ])(
    "goes on when the line is back, and fails nothing that was on its way (%s for %s ms)",
    async (how, awayMs) => {
      const { im, session, forward } = await createForwarding({ timeoutMs: 30 });
      im.receive(numbered(1), numbered(2));
      const send = im.sendText.bind(im);
      im.sendText = async (message) => {
        if (arrived(im).length === 0) {
          if (how === "broke") im.emit({ type: "disconnected" });
          await new Promise((resolve) => setTimeout(resolve, awayMs));
          if (how === "broke") im.emitReady();
        }
        return send(message);
      };
      expect(await forward([...loaded(session)])).toEqual({ sent: 2, failed: 0, cancelled: false });
      await vi.waitFor(() => expect(arrived(im)).toEqual(["hello", "hello"]));
    },
  );

  it.each(["outlived", "broke off with"])(
    "sends a picture whose upload %s the line",
    async (how) => {
      const { im, session, log, forward } = await createForwarding();
      im.receive(picture());
      const api = uploads(log);
      const retain = api.retainPrivateImage;
      api.retainPrivateImage = async (mediaId) => {
        const isFirst = session.snapshot.recoveryRevision === 0;
        if (isFirst) im.emit({ type: "disconnected" });
        if (isFirst && how !== "outlived") throw new Error("offline");
        await retain(mediaId);
      };
      const forwarding = forward([...loaded(session)], { api });
      await vi.waitUntil(() => session.snapshot.phase === "reconnecting");
      setTimeout(() => im.emitReady(), 20);
      expect(await forwarding).toMatchObject({ sent: 1, failed: 0 });
    },
  );

  it("stops with the session it was started in", async () => {
    const { im, session, forward } = await createForwarding();
    im.receive(numbered(1), numbered(2));
    const send = im.sendText.bind(im);
    im.sendText = async (message) => {
      const sent = await send(message);
      void session.logout();
      return sent;
    };
    const result = await forward([...loaded(session)]);
    expect(result).toMatchObject({ failed: 0, cancelled: true });
    expect(arrived(im)).toHaveLength(1);
  });
});
