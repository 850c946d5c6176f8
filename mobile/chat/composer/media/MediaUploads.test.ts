import sharp from "sharp";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { createApiClient } from "../../../../core/api/apiClient";
import type { ApiClient } from "../../../../core/api/contract";
import { mediaBodyBuffer } from "../../../../core/api/mediaBytes";
import { CoreError } from "../../../../core/kernel/CoreError";
import type { User } from "../../../../core/kernel/signInRecords";
import type { ChatMessage } from "../../../../core/messages/chatMessage";
import { text } from "../../../../core/messages/messageFixtures";
import type { ImRecipient } from "../../../../core/messages/recipient";
import {
  createTestService,
  TEST_ORIGIN,
  TEST_PASSWORD,
  type TestService,
} from "../../../../e2e/testService";
import { Listeners } from "../../../../lib/subscribable";
import type { MediaSelection } from "../../media/MediaSelection";
import { NativeMediaDraftStore } from "../../state/NativeMediaDraftStore";
import { isGoingWell, type MediaChatState, MediaUploads } from "./MediaUploads";

/** The real home server in this process; only the device and the messaging session are made up. */
let service: TestService;
let api: ApiClient;
let me: string;
let peer: string;
let photo: Uint8Array;
let gif: Uint8Array;
/** The next upload breaks off before anything of it arrives. */
let isCut = false;
/** How far the server's clock is ahead. */
let late = 0;

beforeAll(async () => {
  service = createTestService({ now: () => Date.now() + late });
  const ann = await register("Ann");
  api = ann.api;
  me = ann.id;
  peer = (await register("Ben")).id;
  const picture = (background: string) =>
    sharp({ create: { width: 60, height: 40, channels: 3, background } });
  photo = await picture("#3a7").jpeg().toBuffer();
  const frames = await Promise.all(["#a33", "#3a3"].map((red) => picture(red).png().toBuffer()));
  gif = await sharp(frames, { join: { animated: true } })
    .gif()
    .toBuffer();
});
afterAll(() => service.close());
beforeEach(() => {
  service.hub.switches.clear();
  isCut = false;
  late = 0;
});

async function register(displayName: string) {
  const { fetch } = service;
  const account = createApiClient({
    serverOrigin: TEST_ORIGIN,
    allowInsecureHttp: true,
    fetch,
    uploadTransport: async (url, { body, ...init }) => {
      if (isCut) {
        isCut = false;
        throw new Error("cut");
      }
      return fetch(url, { ...init, body: mediaBodyBuffer(body) });
    },
  });
  await account.discover();
  const requestId = crypto.randomUUID();
  const { im } = await account.register({ requestId, displayName, password: TEST_PASSWORD });
  return { api: account, id: im.userId };
}

/** A chat with its uploads, as the composer holds them. */
function openChat(recipient: ImRecipient = { kind: "user", id: peer }) {
  const messages: ChatMessage[] = [];
  const changes = new Listeners();
  const line = { phase: "ready", leftGroupIds: new Set<string>() };
  const sent: string[] = [];
  const disposed: unknown[] = [];
  const store = new NativeMediaDraftStore();
  /** What the messaging service does with the next message. */
  const im: { next: "send" | "fail" | "refuse" } = { next: "send" };
  const send = async (media: Partial<ChatMessage>) => {
    const how = im.next;
    im.next = "send";
    if (how === "refuse") throw new CoreError("IM_NOT_READY", "no");
    const clientMsgId = `m${messages.length + 1}`;
    const status = how === "fail" ? "failed" : "server-confirmed";
    const message = { ...text({ clientMsgId, senderId: me, status }), ...media } as ChatMessage;
    messages.push(message);
    changes.notify();
    if (how === "fail") throw new CoreError("IM_FAILURE", "no");
    return message;
  };
  const session = {
    subscribe: changes.subscribe,
    get snapshot() {
      return { messages, ...line };
    },
    loadConversationById: async () => undefined,
    sendImage: ({ image }: { image: never }) => send({ kind: "image", image }),
    sendAttachment: ({ attachment }: { attachment: never }) =>
      send({ kind: "attachment", attachment }),
  };
  const current = {
    page: {
      api,
      session,
      instance: { instanceId: service.hub.shownInstanceId },
      user: { openImUserId: me } as User,
    } as unknown as MediaChatState["page"],
    maySend: true,
    onQueued: vi.fn(),
    onSent: (_kind: string, clientMsgId: string) => void sent.push(clientMsgId),
    close: vi.fn(),
  };
  const picked: MediaSelection[] = [];
  const pick = async () => picked.splice(0);
  const app = { isActive: true, tell: (_inFront: boolean) => {} };
  const show = (inFront: boolean) => {
    app.isActive = inFront;
    app.tell(inFront);
  };
  const uploads = new MediaUploads({
    conversation: { id: "chat", recipient },
    store,
    current: () => current,
    device: {
      appState: {
        isActive: () => app.isActive,
        subscribe(listener) {
          app.tell = listener;
          return () => undefined;
        },
      },
      chooseNativeImages: pick,
      chooseNativeMedia: async () => (await pick())[0],
      captureNativeMedia: pick,
      async selectionContent({ kind, fileName }) {
        if (fileName === DAMAGED) return photo.slice(0, 99);
        return kind === "gif" ? gif : photo;
      },
      nativeStickerSelection: async ({ packId, id }) => selection("gif", { packId, stickerId: id }),
      disposeSelection: (dropped) => void disposed.push(dropped),
      randomUuid: () => crypto.randomUUID(),
      mediaSendTiming: () => undefined,
    },
  });
  return { store, uploads, messages, sent, disposed, im, current, picked, line, show };
}

const DAMAGED = "damaged.jpg";

const selection = (kind: "image" | "gif" | "file", sticker?: unknown): MediaSelection =>
  ({
    uri: `file:///${kind}`,
    fileName: `a.${kind}`,
    contentType: { image: "image/jpeg", gif: "image/gif", file: "application/octet-stream" }[kind],
    byteLength: 1,
    kind,
    owned: true,
    sticker,
  }) as MediaSelection;

/** The connection is back. Until nothing goes on by itself any more. */
const sendAll = ({ uploads }: ReturnType<typeof openChat>): Promise<unknown> => {
  uploads.resume();
  return vi.waitUntil(() => !uploads.runs.getSnapshot().busy, { interval: 1, timeout: 30_000 });
};

const mediaIds = (messages: readonly ChatMessage[]) =>
  messages.flatMap((message) =>
    message.kind === "image"
      ? message.image.mediaId
      : message.kind === "attachment"
        ? message.attachment.mediaId
        : [],
  );
/** All that the server was ever told of. */
const storedMedia = () => [...service.hub.tables.media.entries()].map(([id]) => id);

it("sends what was picked together one after another, in its order", async () => {
  const chat = openChat();
  const photos = [1, 2, 3].map((place) => ({ ...selection("image"), fileName: `${place}.jpg` }));
  chat.picked.push(...photos);
  await chat.uploads.choose("image");
  await sendAll(chat);
  expect(chat.disposed).toEqual(photos);
  expect(chat.sent).toEqual(["m1", "m2", "m3"]);
  expect(chat.current.close).toHaveBeenCalledOnce();
});

it.each<[string, (chat: ReturnType<typeof openChat>) => void, string]>([
  ["the answer to the upload is lost", () => lose(/\/content$/), "uncertain"],
  ["the line breaks before the upload arrives", cut, "uncertain"],
  ["the answer to the announcement is lost", () => lose(/media\/images$/), "selected"],
  ["the answer to the last word is lost", () => lose(/retain$/), "ready"],
  ["the messaging service is away", refuse, "ready"],
  ["a proxy says that the server is away", () => answerForServer(502), "selected"],
  ["a proxy says so by a number of its own", () => answerForServer(521), "selected"],
  ["the server is being stopped", stopServer, "selected"],
])("finishes the same upload when %s", async (_case, fail, phase) => {
  const before = storedMedia().length;
  const chat = openChat();
  chat.picked.push(selection("image"));
  await chat.uploads.choose("image");
  fail(chat);
  await sendAll(chat);
  const held = chat.store.getSnapshot();
  expect(held).toMatchObject({ phase, retries: 1 });
  expect(held && isGoingWell(held, chat.uploads.runs.getSnapshot(), true)).toBe(true);
  await sendAll(chat);
  expect(chat.store.getSnapshot()).toBeUndefined();
  expect(mediaIds(chat.messages)).toEqual(storedMedia().slice(before));
  expect(chat.messages).toHaveLength(1);
});

function cut(): void {
  isCut = true;
}

function answerForServer(status: number): void {
  const page = new Response("<h1>Away</h1>", { status });
  vi.spyOn(service.hub.switches, "around").mockResolvedValueOnce(page);
}

function stopServer(): void {
  service.hub.switches.set({ on: /media\/images$/, status: 503, times: 1 });
}

function refuse({ im }: ReturnType<typeof openChat>): void {
  im.next = "refuse";
}

function lose(on: RegExp, times = 1): void {
  service.hub.switches.set({ on, times, loseAnswer: true });
}

it.each<[string, number, () => void]>([
  ["a line that fails a fourth time", 4, () => lose(/media\/images$/, 4)],
  [
    "a server that refuses",
    1,
    () => service.hub.switches.set({ on: /media\/images$/, status: 403 }),
  ],
])("asks the person after %s", async (_case, tries, fail) => {
  const chat = openChat();
  chat.picked.push(selection("image"), selection("image"));
  await chat.uploads.choose("image");
  fail();
  for (let count = 0; count < tries; count += 1) {
    expect(chat.store.getSnapshot()?.failure).toBeUndefined();
    await sendAll(chat);
  }
  const held = chat.store.getSnapshot();
  expect(held).toMatchObject({ failure: { cause: expect.anything() } });
  expect(held && isGoingWell(held, chat.uploads.runs.getSnapshot(), true)).toBe(false);
  service.hub.switches.clear();
  await sendAll(chat);
  expect(chat.store.getSnapshot()).toBe(held);
  await chat.uploads.send();
  await sendAll(chat);
  expect(chat.messages).toHaveLength(2);
});

it("goes on where it was when the app is in front again, however often", async () => {
  const chat = openChat();
  chat.picked.push(selection("file"));
  await chat.uploads.choose("file");
  await sendAll(chat);
  expect(chat.store.getSnapshot()).toMatchObject({ phase: "selected", waits: true });
  for (let times = 0; times < 5; times += 1) {
    service.hub.switches.set({ on: /content$/, delayMs: 60, times: 1 });
    const sending = times === 0 ? chat.uploads.send() : sendAll(chat);
    await vi.waitUntil(() => chat.store.getSnapshot()?.phase === "uploading", { interval: 1 });
    chat.show(false);
    await sending;
    await sendAll(chat);
    expect(chat.store.getSnapshot()).toMatchObject({ waits: false, failure: undefined });
    chat.show(true);
  }
  await sendAll(chat);
  expect(chat.messages).toHaveLength(1);
});

it("drops what was meant for a group that was left", async () => {
  const chat = openChat({ kind: "group", id: "rowers" });
  const photos = [selection("image"), selection("image")];
  chat.picked.push(...photos);
  await chat.uploads.choose("image");
  chat.line.leftGroupIds.add("rowers");
  await sendAll(chat);
  expect(chat.store.getSnapshot()).toBeUndefined();
  expect(chat.disposed).toEqual(photos);
});

it("leaves a message that the messaging service holds to that message's own retry", async () => {
  const chat = openChat();
  chat.picked.push(selection("image"));
  await chat.uploads.choose("image");
  chat.im.next = "fail";
  await sendAll(chat);
  expect(chat.store.getSnapshot()).toBeUndefined();
  expect(chat.messages).toMatchObject([{ status: "failed" }]);
  // The panel has nothing to say about it.
  expect(chat.current.close).toHaveBeenCalledOnce();
  expect(chat.uploads.runs.getSnapshot().failure).toBeUndefined();
});

it("starts over under another name when the server waited too long", async () => {
  const chat = openChat();
  chat.picked.push(selection("image"));
  await chat.uploads.choose("image");
  const first = chat.store.getSnapshot()?.clientUploadId;
  cut();
  await sendAll(chat);
  late = 16 * 60_000;
  await sendAll(chat);
  expect(chat.store.getSnapshot()).toMatchObject({ phase: "retryable", clientUploadId: first });
  const { mediaId } = chat.store.getSnapshot() ?? {};
  await sendAll(chat);
  expect(chat.store.getSnapshot()).toBeUndefined();
  expect(mediaIds(chat.messages)).not.toContain(mediaId);
  expect(service.hub.tables.media.get(mediaId ?? "")?.state).toBe("cancelled");
});

it("goes on after a sign-in that ended, also a day later", async () => {
  for (const hours of [0, 25]) {
    const chat = openChat();
    chat.picked.push(selection("image"));
    await chat.uploads.choose("image");
    service.hub.switches.set({ on: /retain$/, times: 1, status: 401 });
    await sendAll(chat);
    expect(chat.store.getSnapshot()).toMatchObject({ phase: "ready", failure: undefined });
    late = hours * 3_600_000;
    await api.login({ username: "Ann", password: TEST_PASSWORD });
    await sendAll(chat);
    // The server has thrown it away.
    if (hours > 0) await chat.uploads.send();
    expect(chat.messages).toHaveLength(1);
  }
});

it("lets the others go before a damaged photo, and keeps the reason", async () => {
  const chat = openChat();
  const damaged = { ...selection("image"), fileName: DAMAGED };
  chat.picked.push(selection("image"), damaged, selection("image"), damaged, selection("image"));
  await chat.uploads.choose("image");
  await sendAll(chat);
  expect(chat.messages).toHaveLength(3);
  const held = chat.store.getSnapshot();
  expect(held).toMatchObject({ selection: damaged, failure: { cause: { status: 422 } } });
  chat.uploads.resume();
  expect(chat.store.getSnapshot()).toBe(held);
});

it("waits for the connection without a word", async () => {
  const chat = openChat();
  chat.picked.push(selection("image"), selection("image"));
  await chat.uploads.choose("image");
  service.hub.switches.set({ on: /retain$/, delayMs: 20, times: 1 });
  const sending = sendAll(chat);
  await vi.waitUntil(() => chat.store.getSnapshot()?.phase === "sending", { interval: 1 });
  chat.line.phase = "reconnecting";
  await sending;
  const held = chat.store.getSnapshot();
  expect(held).toMatchObject({ phase: "ready", retained: true, failure: undefined });
  chat.line.phase = "ready";
  await sendAll(chat);
  expect(chat.messages).toHaveLength(2);
});

it("can be cancelled one by one, whatever the server remembers", async () => {
  for (const forgets of [false, true]) {
    const chat = openChat();
    const photos = [selection("image"), selection("image")];
    chat.picked.push(...photos);
    await chat.uploads.choose("image");
    cut();
    await sendAll(chat);
    const { mediaId = "" } = chat.store.getSnapshot() ?? {};
    if (forgets) service.hub.store.drop("media", mediaId);
    service.hub.save();
    await chat.uploads.cancel();
    expect(chat.disposed).toEqual(photos.slice(0, 1));
    // The next one waits for a word too.
    await sendAll(chat);
    expect(chat.messages).toEqual([]);
    await chat.uploads.cancel();
    expect(chat.store.getSnapshot()).toBeUndefined();
    expect(service.hub.tables.media.get(mediaId)?.state).toBe(forgets ? undefined : "cancelled");
  }
});

it("is cancelled although the server keeps it already, and then stays there", async () => {
  const chat = openChat();
  chat.picked.push(selection("image"));
  await chat.uploads.choose("image");
  lose(/retain$/);
  await sendAll(chat);
  await chat.uploads.cancel();
  expect(chat.store.getSnapshot()).toBeUndefined();
  expect(chat.messages).toEqual([]);
});

it("waits with films, files and camera pictures until they are looked at", async () => {
  const chat = openChat();
  chat.picked.push(selection("image"));
  await chat.uploads.choose("camera");
  await sendAll(chat);
  const draft = chat.store.getSnapshot();
  expect(draft).toMatchObject({ phase: "selected", direct: false });
  expect(draft && isGoingWell(draft, chat.uploads.runs.getSnapshot(), true)).toBe(false);
  await chat.uploads.send();
  expect(chat.messages).toHaveLength(1);
});

it("can be stopped, and goes on where the server is", async () => {
  const chat = openChat();
  chat.picked.push(selection("file"));
  await chat.uploads.choose("file");
  // The server has the file, and its answer is on the way.
  const answering = vi.spyOn(service.hub.switches, "around");
  answering.mockImplementation(async (request, run) => {
    const answer = await run();
    if (request.endsWith("/content")) chat.uploads.stop();
    return answer;
  });
  await chat.uploads.send();
  answering.mockRestore();
  expect(chat.store.getSnapshot()?.phase).toBe("uncertain");
  expect(chat.uploads.runs.getSnapshot().failure).toBeDefined();
  await chat.uploads.inspect();
  await chat.uploads.send();
  expect(chat.messages).toHaveLength(1);
});

it("tells nobody how it ended when the person has left, and drops what was picked too late", async () => {
  const chat = openChat();
  const photo = selection("image");
  chat.picked.push(photo);
  const choosing = chat.uploads.choose("image");
  chat.show(false);
  expect(chat.uploads.runs.getSnapshot().busy).toBe(true);
  chat.uploads.leavePicker();
  await choosing;
  expect(chat.disposed).toEqual([photo]);
  expect(chat.uploads.runs.getSnapshot()).toEqual({ busy: false });
});

it("sends a sticker from the server's own pack, or as a GIF that knows its sticker", async () => {
  const bundle = { id: "wobo-hi", packId: "velmar-wobo-v1", source: 1 } as const;
  const sticker = { packId: "velmar-wobo-v1", stickerId: "wobo-hi" } as const;
  service.hub.switches.withoutBuiltinStickers = true;
  const chat = openChat();
  chat.uploads.sendSticker({
    kind: "gif",
    bundle,
    fileName: "velmar-wobo-v1--wobo-hi.gif",
    contentType: "image/gif",
    sticker,
  });
  await sendAll(chat);
  expect(chat.messages).toMatchObject([{ attachment: { kind: "gif", sticker } }]);
});
