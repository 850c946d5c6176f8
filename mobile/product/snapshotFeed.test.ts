import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ChatMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { subscribeAndroidSessionView } from "./snapshotFeed";

const first: SessionSnapshot = {
  phase: "ready",
  generation: 1,
  conversations: [],
  messages: [],
  contactsRevision: 0,
  recoveryRevision: 0,
  groupsRevision: 0,
};

let publish: (change: Partial<SessionSnapshot>) => void;
let delivered: SessionSnapshot[];
let unsubscribe: () => void;
const grow = () => publish({ messages: [] as ChatMessage[] });

beforeEach(() => {
  vi.useFakeTimers();
  delivered = [];
  let listener: (snapshot: SessionSnapshot) => void = () => undefined;
  const session = {
    snapshot: first,
    subscribe(next: typeof listener) {
      listener = next;
      next(session.snapshot);
      return () => undefined;
    },
  };
  publish = (change) => {
    session.snapshot = { ...session.snapshot, ...change };
    listener(session.snapshot);
  };
  unsubscribe = subscribeAndroidSessionView(session, (snapshot) => delivered.push(snapshot));
});
afterEach(() => {
  vi.useRealTimers();
});

it("gathers new messages into five deliveries a second, each of the latest", () => {
  for (let i = 0; i < 50; i += 1) {
    grow();
    vi.advanceTimersByTime(20);
  }
  expect(delivered).toHaveLength(6);
});

it("delivers everything else at once, and then not the gathered change again", () => {
  grow();
  publish({ messages: [] as ChatMessage[], recoveryRevision: 1 });
  grow();
  publish({ phase: "reconnecting" });
  grow();
  expect(delivered).toHaveLength(4);
  vi.advanceTimersByTime(1000);
  expect(delivered).toHaveLength(4);
});

it("delivers the first chats at once, and gathers what happens to them", () => {
  const chats = () => [{} as ConversationSummary];
  publish({ conversations: chats() });
  expect(delivered).toHaveLength(2);
  publish({ conversations: chats() });
  publish({ conversations: [] });
  expect(delivered).toHaveLength(2);
});

it("delivers nothing after its end", () => {
  grow();
  unsubscribe();
  vi.advanceTimersByTime(1000);
  expect(delivered).toEqual([first]);
});
