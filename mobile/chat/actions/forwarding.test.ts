import { beforeEach, expect, it, vi } from "vitest";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { text } from "../../../core/messages/messageFixtures";
import type { ForwardResult } from "../../../core/session/forwarding";
import type { SessionPhase } from "../../../core/session/state/SessionSnapshot";
import { Subscribable } from "../../../lib/subscribable";
import type { ShareTarget } from "../../contacts/sharing/shareTargets";
import { ForwardRun } from "./ForwardRun";
import type { ForwardNativeOptions } from "./forwardNativeMessages";

type Session = Parameters<ForwardRun["to"]>[3];

const chat = { id: "direct", recipient: { kind: "user", id: "ben" } } as ConversationSummary;
const friend = {
  kind: "contact",
  key: "u:ben",
  title: "Ben",
  originalTitle: "Ben",
  contact: { userId: "ben", displayName: "Ben" },
} as ShareTarget;
const messages = [
  text({ clientMsgId: "late", sequence: 9 }),
  text({ clientMsgId: "failed", status: "failed" }),
  text({ clientMsgId: "early", sequence: 2 }),
];
const api = {} as ForwardNativeOptions["api"];

let opened: string[];
let calls: ForwardNativeOptions[];
let answer: (options: ForwardNativeOptions) => Promise<ForwardResult>;
let run: ForwardRun;
const line = new Subscribable<SessionPhase>("ready");
const session = {
  get snapshot() {
    return { generation: 4, scope: { scopeKey: "account" }, phase: line.getSnapshot() };
  },
  subscribe: (listener: (snapshot: unknown) => void) =>
    line.subscribe(() => listener(session.snapshot)),
  async openConversation({ id }: { id: string }) {
    opened.push(id);
    return chat;
  },
} as unknown as Session;
const forward = () => run.to(friend, messages, api, session);
const result = (change: Partial<ForwardResult>): ForwardResult => ({
  sent: 0,
  failed: 0,
  cancelled: false,
  ...change,
});

beforeEach(() => {
  opened = [];
  calls = [];
  run = new ForwardRun((options) => {
    calls.push(options);
    return answer(options);
  });
});

it("opens the friend's chat, sends in the order of the chat and hands over a partial result", async () => {
  const partial = result({ sent: 1, failed: 1, lastError: new Error("gone") });
  answer = async ({ onProgress }) => {
    onProgress?.(1, 2);
    expect(run.getSnapshot().progress).toEqual({ done: 1, total: 2 });
    return partial;
  };
  expect(await forward()).toEqual({ target: chat, title: "Ben", result: partial });
  expect(opened).toEqual(["ben"]);
  expect(calls[0]).toMatchObject({ target: chat, scopeKey: "account", generation: 4 });
  expect(calls[0]?.messages.map(({ clientMsgId }) => clientMsgId)).toEqual(["early", "late"]);
  expect(run.close()).toBe(false);
});

it.each(["before", "while"])("opens the friend's chat although the line broke %s", async (when) => {
  answer = async () => result({ sent: 2 });
  if (when === "before") line.publish("reconnecting");
  const open = vi.spyOn(session, "openConversation");
  open.mockImplementationOnce(async () => {
    if (when === "before") return chat;
    line.publish("reconnecting");
    throw new Error("The line broke");
  });
  const forwarding = forward();
  await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(when === "before" ? 0 : 1));
  line.publish("ready");
  expect(await forwarding).toMatchObject({ result: { sent: 2 } });
  open.mockRestore();
});

it("stays open with the failure when nothing was sent, and can try again", async () => {
  const cause = new Error("gone");
  answer = async () => result({ failed: 2, lastError: cause });
  expect(await forward()).toBeUndefined();
  expect(run.getSnapshot()).toEqual({ failure: { cause } });
  answer = async () => result({ sent: 2 });
  expect(await forward()).toMatchObject({ result: { sent: 2 } });
});

it("is usable again after the connection ended a run", async () => {
  answer = async () => result({ sent: 1, cancelled: true });
  expect(await forward()).toBeUndefined();
  expect(run.getSnapshot()).toEqual({});
});

it("runs one at a time, and goes on when the sheet closes, until it is stopped", async () => {
  let finish = (_result: ForwardResult) => {};
  answer = () => new Promise((resolve) => (finish = resolve));
  const first = forward();
  expect(await forward()).toBeUndefined();
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  expect(run.close()).toBe(true);
  expect(calls[0]?.signal.aborted).toBe(false);
  run.stop();
  expect(calls[0]?.signal.aborted).toBe(true);
  // How far it came is told: else it would be sent once more.
  finish(result({ sent: 1, cancelled: true }));
  expect(await first).toMatchObject({ target: undefined, result: { sent: 1 } });
  expect(calls).toHaveLength(1);
});
