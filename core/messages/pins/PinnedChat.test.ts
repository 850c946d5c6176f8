import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { CoreError } from "../../kernel/CoreError";
import type { ChatMessage } from "../chatMessage";
import { mergeKnownHistoryRows, mergeSessionHistory } from "../history/sessionHistory";
import { text } from "../messageFixtures";
import type { MessagePin, MessageWindowRequest } from "../pinRecords";
import { PinnedChat } from "./PinnedChat";
import { selectPinnedWindow } from "./pinnedWindow";

const recipient = { kind: "user" as const, id: "peer" };
const target = { conversationId: "chat", recipient };

function message(sequence: number): ChatMessage {
  const id = `c${sequence}`;
  return text({ clientMsgId: id, serverMsgId: `s${sequence}`, sequence, sentAtMs: sequence * 10 });
}

function pin(sequence: number, available = true): MessagePin {
  return {
    id: `pin${sequence}`,
    clientMsgId: `c${sequence}`,
    serverMsgId: `s${sequence}`,
    sequence,
    visibility: "personal",
    pinnedBy: "me",
    pinnedAtMs: 1,
    preview: "",
    available,
  };
}

/** A chat of 60 messages whose pins and failures the test sets. */
function openChat(pins: MessagePin[]) {
  const server = { pins, failure: undefined as unknown, reads: 0, windows: [] as unknown[] };
  const api = {
    async listMessagePins() {
      server.reads += 1;
      if (server.failure) throw server.failure;
      return { items: server.pins, canManageShared: true };
    },
    async setMessagePin() {
      server.pins = [...server.pins, pin(9)];
    },
    async removeMessagePin({ id }: { id: string }) {
      server.pins = server.pins.filter((held) => held.id !== id);
    },
  };
  const controller = {
    async loadMessageWindow({ begin, end }: MessageWindowRequest) {
      server.windows.push([begin, end]);
      if (server.failure) throw server.failure;
      const last = Math.min(end, 60);
      const items = Array.from({ length: last - begin + 1 }, (_, offset) =>
        message(begin + offset),
      );
      return { items, begin, end: last, maxSequence: 60 };
    },
  };
  return { server, chat: new PinnedChat(api, controller, target) };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});
const settle = () => vi.advanceTimersByTimeAsync(0);

describe("PinnedChat", () => {
  it("reads the pins every 30 seconds while active, and drops them after", async () => {
    const { server, chat } = openChat([pin(3)]);
    chat.setActive(true);
    void chat.refresh();
    await settle();
    await settle();
    expect(server.reads).toBe(2);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(server.reads).toBe(3);
    void chat.refresh();
    chat.setActive(false);
    await vi.advanceTimersByTimeAsync(90_000);
    expect(server.reads).toBe(4);
    expect(chat.getSnapshot()).toMatchObject({ pins: [], canManageShared: false });
  });

  it("says that the pins could not be read, unless there were none before", async () => {
    for (const [pins, isTold] of [[[pin(3)], true] as const, [[], false] as const]) {
      const { server, chat } = openChat([...pins]);
      chat.setActive(true);
      await settle();
      server.failure = new CoreError("NETWORK_ERROR", "offline");
      await chat.refresh();
      expect(chat.getSnapshot().refreshError !== undefined).toBe(isTold);
      chat.setActive(false);
    }
  });

  it("shows a pinned message in its window, which grows to both ends", async () => {
    const { server, chat } = openChat([pin(5), pin(55)]);
    chat.setActive(true);
    await settle();
    await chat.locate(pin(5), []);
    expect(chat.getSnapshot()).toMatchObject({ focusId: "c5", selectedId: "pin55", busy: false });
    await chat.more("older");
    await chat.more("newer");
    expect(server.windows).toEqual([
      [1, 15],
      [16, 35],
    ]);
    expect(chat.getSnapshot().window?.items.map(({ sequence }) => sequence)).toEqual(
      Array.from({ length: 35 }, (_, index) => index + 1),
    );
    await chat.locate(pin(55), [message(55)]);
    expect(chat.getSnapshot()).toMatchObject({ window: undefined, selectedId: "pin5" });
    expect(server.windows).toHaveLength(2);
  });

  it("refuses what is gone, and hides it in the open window", async () => {
    const { server, chat } = openChat([pin(5), pin(6), pin(7, false)]);
    chat.setActive(true);
    await settle();
    await chat.locate(pin(7), []);
    expect(chat.getSnapshot().error).toMatchObject({ message: "原消息已删除、撤回或不可访问。" });
    await chat.locate(pin(5), []);
    server.pins = [pin(5), pin(6, false)];
    await chat.refresh();
    const shown = chat.getSnapshot().window?.items.map(({ sequence }) => sequence);
    expect(shown).toContain(5);
    expect(shown).not.toContain(6);
    server.failure = new CoreError("NETWORK_ERROR", "offline");
    await chat.more("newer");
    expect(chat.getSnapshot()).toMatchObject({ failedDirection: "newer", busy: false });
    await chat.refresh();
    expect(chat.getSnapshot().pins).toHaveLength(2);
    server.failure = new CoreError("HTTP_ERROR", "left", { status: 403 });
    await chat.refresh();
    expect(chat.getSnapshot()).toMatchObject({ pins: [], window: undefined });
  });

  it("goes on to the next pin whose message is still there", async () => {
    const { chat } = openChat([pin(7), pin(6, false), pin(5)]);
    chat.setActive(true);
    await settle();
    for (const [located, next] of [[pin(7), "pin5"] as const, [pin(5), "pin7"] as const]) {
      await chat.locate(located, []);
      expect(chat.getSnapshot().selectedId).toBe(next);
    }
  });

  it("ignores a window that arrives after the user went back", async () => {
    const { chat } = openChat([pin(5)]);
    chat.setActive(true);
    await settle();
    const located = chat.locate(pin(5), []);
    expect(chat.getSnapshot().busy).toBe(true);
    chat.latest();
    await located;
    expect(chat.getSnapshot()).toMatchObject({ busy: false, window: undefined });
  });

  it("keeps the place around a pin while nobody looks, and tells that it pins nothing then", async () => {
    const { server, chat } = openChat([pin(5)]);
    chat.setActive(true);
    await settle();
    await chat.locate(pin(5), []);
    const { window, focusRevision } = chat.getSnapshot();
    chat.setActive(false);
    expect(await chat.pin(message(9), "personal")).toBe(false);
    chat.setActive(true);
    await settle();
    expect(chat.getSnapshot()).toMatchObject({ window, focusRevision, focusId: "c5" });
    expect(await chat.pin(message(9), "personal")).toBe(true);

    chat.setActive(false);
    server.failure = new CoreError("HTTP_ERROR", "left", { status: 403 });
    chat.setActive(true);
    await settle();
    expect(chat.getSnapshot().window).toBeUndefined();
  });

  it("pins and unpins what the server knows", async () => {
    const { chat } = openChat([pin(5)]);
    chat.setActive(true);
    await settle();
    await chat.pin(text({ clientMsgId: "unsent" }), "personal");
    expect(chat.getSnapshot().pins).toHaveLength(1);
    await chat.pin(message(9), "personal");
    await chat.remove(pin(5));
    expect(chat.getSnapshot().pins.map(({ id }) => id)).toEqual(["pin9"]);
  });
});

it("keeps the messages of a window as the session shows them", () => {
  const items = [message(1), message(2)];
  const current = new Map(items.map((row) => [row.clientMsgId, row]));
  const snapshot = { generation: 1, scope: { scopeKey: "account" }, messages: items };
  const controller = {
    snapshot,
    locatedMessageRevision: 0,
    messageById: (_conversation: string, id: string) => current.get(id),
  };
  const select = selectPinnedWindow(controller as never, items);
  const shown = select();
  expect(shown).toEqual(items);

  let messages = mergeSessionHistory([], items);
  controller.snapshot = { ...snapshot, messages: [...messages] };
  expect(select()).toBe(shown);
  const other = text({ conversationId: "other", sentAtMs: 900 });
  messages = mergeSessionHistory(messages, [other]);
  controller.snapshot = { ...snapshot, messages: [...messages] };
  expect(select()).toBe(shown);

  const edited = { ...message(2), text: "edited", editRevision: 1 } as ChatMessage;
  messages = mergeKnownHistoryRows(messages, [edited]) ?? [];
  current.set("c2", edited);
  current.delete("c1");
  controller.snapshot = { ...snapshot, messages: [...messages] };
  expect(select()).toEqual([edited]);
});
