import { describe, expect, it, vi } from "vitest";
import { type ChatMessage, createReplyReference } from "../../../core/messages/chatMessage";
import { mergeSessionHistory } from "../../../core/messages/history/sessionHistory";
import { text } from "../../../core/messages/messageFixtures";
import type { ReplyReference } from "../../../core/messages/replyReference";
import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import { NativeDraftStore, nativeReplySources } from "./NativeDraftStore";
import { type MediaDraft, NativeMediaDraftStore, pendingMediaDraft } from "./NativeMediaDraftStore";

const quoted = text({ clientMsgId: "q", text: "the question" });
const reply = createReplyReference(quoted);
const ann = { kind: "user", userId: "ann", displayName: "Ann" } as const;

const writing = (textOf: string, replyTo?: ReplyReference) => {
  const store = new NativeDraftStore();
  store.setText(textOf);
  store.setReply(replyTo);
  return store;
};

describe("the text draft", () => {
  it("goes out once and comes back when it could not be sent", () => {
    const store = writing("hello @a", reply);
    store.insertMention("hello @a", { start: 6, end: 8 }, ann);
    const before = store.getSnapshot();
    const receipt = store.submit();
    expect(receipt).toMatchObject({ sequence: 1, text: "hello @Ann ", mentions: [ann], reply });
    expect(store.getSnapshot()).toMatchObject({ text: "", pending: receipt });
    expect(store.getSnapshot().reply).toBeUndefined();
    store.setText("second");
    expect(store.submit()).toBeUndefined();
    store.setText("");
    if (receipt) store.settle(receipt, false);
    expect(store.getSnapshot()).toEqual(before);
    if (receipt) store.settle(receipt, true);
    expect(store.getSnapshot()).toEqual(before);
  });

  it("keeps what was written meanwhile, and the failed texts in their order", () => {
    const store = writing("first");
    for (const next of ["second", "third"]) {
      const receipt = store.submit();
      store.setText(next);
      if (receipt) store.settle(receipt, false);
    }
    expect(store.getSnapshot().recoveries.map((recovery) => recovery.text)).toEqual([
      "first",
      "second",
    ]);
    store.restoreRecovery();
    expect(store.getSnapshot().text).toBe("third");
    store.setText("");
    store.restoreRecovery();
    expect(store.getSnapshot()).toMatchObject({ text: "first", recoveries: [{ text: "second" }] });
  });

  it("refuses blank texts, and more once twenty failed ones wait", () => {
    expect(writing(" \n ").submit()).toBeUndefined();
    const store = writing("0");
    for (let count = 1; count <= 20; count += 1) {
      const receipt = store.submit();
      store.setText(String(count));
      if (receipt) store.settle(receipt, false);
    }
    expect(store.getSnapshot().recoveries).toHaveLength(20);
    expect(store.submit()).toBeUndefined();
    expect(store.getSnapshot().text).toBe("20");
  });

  it("drops a mention whose name was edited, and inserts none into a text that has changed", () => {
    const store = writing("@");
    expect(store.insertMention("@a", { start: 0, end: 1 }, ann)).toBeUndefined();
    expect(store.insertMention("@", { start: 0, end: 1 }, ann)).toBe(5);
    expect(store.getSnapshot().mentionSpans).toHaveLength(1);
    store.setText("@Anna ");
    expect(store.getSnapshot()).not.toHaveProperty("mentionSpans");
  });

  it("drops replies to messages that are gone everywhere, and tells only then", () => {
    const store = writing("answer", reply);
    const receipt = store.submit();
    store.setReply({ ...reply, clientMsgId: "other" });
    const listener = vi.fn();
    store.subscribe(listener);
    store.clearUnavailableReplies(() => true);
    expect(listener).not.toHaveBeenCalled();
    store.clearUnavailableReplies(({ clientMsgId }) => clientMsgId !== "q");
    expect(listener).toHaveBeenCalledOnce();
    expect(store.getSnapshot().reply?.clientMsgId).toBe("other");
    // The sender still holds the receipt that it was given.
    if (receipt) store.settle(receipt, false);
    expect(store.getSnapshot().recoveries).toEqual([
      { text: "answer", reply: undefined, mentionSpans: undefined },
    ]);
  });

  it.each([
    ["merged history", mergeSessionHistory([], [quoted])],
    ["any other list", [quoted]],
  ])("finds the sources of replies in %s", (_, messages: readonly ChatMessage[]) => {
    const hasSource = nativeReplySources(messages, quoted.scopeKey);
    expect(hasSource(reply)).toBe(true);
    expect(hasSource({ ...reply, senderId: "other" })).toBe(false);
    expect(hasSource({ ...reply, clientMsgId: "other" })).toBe(false);
    expect(nativeReplySources(messages, "other")(reply)).toBe(false);
    expect(nativeReplySources([], quoted.scopeKey)(reply)).toBe(false);
  });
});

const draft = (clientUploadId: string, kind: "voice" | "gif" | "image" = "gif"): MediaDraft => ({
  clientUploadId,
  phase: "sending",
  direct: true,
  createdAtMs: 1,
  mediaId: `media-${clientUploadId}`,
  selection: { uri: clientUploadId, fileName: "a", contentType: "b", byteLength: 1, kind },
});

const sentMedia = (clientMsgId: string, kind: "voice" | "gif", mediaId: string) => {
  const { text: _text, ...common } = text({ clientMsgId, sentAtMs: 50, senderId: "me" });
  // Only the fields that the store reads.
  return { ...common, kind: "attachment", attachment: { kind, mediaId } } as unknown as Extract<
    ChatMessage,
    { kind: "attachment" }
  >;
};

describe("the queue of uploads", () => {
  it("works on one at a time and gives each file back once", () => {
    const store = new NativeMediaDraftStore();
    const dispose = vi.fn();
    store.enqueue([draft("a", "image"), draft("b"), draft("c", "voice")]);
    store.finish("b", dispose, true);
    expect(dispose).not.toHaveBeenCalled();
    store.finish("a", dispose, true);
    expect(dispose.mock.calls.map(([{ uri }]) => uri)).toEqual(["a"]);
    store.finish("b", dispose, true, "m1");
    expect(dispose).toHaveBeenCalledOnce();
    expect(store.gifForMessage("media-b")?.clientUploadId).toBe("b");
    store.finish("c", dispose, true, "m2");
    expect(store.voiceUploadId(sentMedia("m2", "voice", "media-c"))).toBe("c");
    expect(store.getSnapshot()).toBeUndefined();
    store.releaseSentGifs(dispose);
    store.releaseSentGifs(dispose);
    expect(dispose.mock.calls.map(([{ uri }]) => uri)).toEqual(["a", "c", "b"]);
  });

  it("shows progress without touching the timeline", () => {
    const store = new NativeMediaDraftStore();
    store.set(draft("a"));
    const row = store.getTimelineSnapshot();
    const listener = vi.fn();
    store.subscribe(listener);
    store.setProgress("a", 10);
    store.setProgress("a", 10);
    store.setProgress("b", 20);
    expect(listener).toHaveBeenCalledOnce();
    expect(store.getSnapshot()?.progress).toBe(10);
    expect(store.getTimelineSnapshot()).toBe(row);
  });

  it("keeps the files of the last eight GIFs", () => {
    const store = new NativeMediaDraftStore();
    const dispose = vi.fn();
    store.enqueue("abcdefghi".split("").map((id) => draft(id)));
    for (const id of "abcdefghi") store.finish(id, dispose, true);
    expect(dispose.mock.calls.map(([{ uri }]) => uri)).toEqual(["a"]);
  });

  it("shows an upload until its message is there", () => {
    const shown = (item: MediaDraft, messages: ChatMessage[] = []) =>
      pendingMediaDraft(item, messages, quoted.conversationId, "me")?.clientUploadId;
    expect(shown(draft("a"))).toBe("a");
    expect(shown(draft("a", "image"))).toBeUndefined();
    expect(shown(draft("a"), [sentMedia("m", "gif", "media-a")])).toBeUndefined();
    expect(shown(draft("a"), [sentMedia("m", "gif", "media-b")])).toBe("a");
  });

  it("takes the session's messages while the shell does not know the sent one yet", () => {
    const store = new NativeMediaDraftStore();
    store.set(draft("a", "voice"));
    store.finish("a", () => undefined, true, "m", 50);
    const scope = { scopeKey: quoted.scopeKey } as NonNullable<SessionSnapshot["scope"]>;
    const shell = {
      phase: "ready",
      generation: 1,
      scope,
      messages: [quoted],
      groupsRevision: 0,
      recoveryRevision: 0,
    } as unknown as SessionSnapshot;
    const live = { ...shell, messages: [quoted, sentMedia("m", "voice", "media-a")] };
    const shown = (before: SessionSnapshot, now: SessionSnapshot) =>
      store.messagesDuringHandoff(before, now, quoted.conversationId, "me");
    expect(shown(shell, live)).toBe(live.messages);
    expect(shown({ ...shell, recoveryRevision: 1 }, live)).toBe(shell.messages);
    const caughtUp = { ...shell, messages: [...live.messages] };
    expect(shown(caughtUp, live)).toBe(caughtUp.messages);
  });
});
