import { randomUUID } from "node:crypto";
import { beforeEach, expect, it, vi } from "vitest";
import type { RelayEnvelope } from "../../../core/api/relayRecords";
import { createAccountScope } from "../../../core/kernel/accountScope";
import { CoreError } from "../../../core/kernel/CoreError";
import { DEFAULT_TAP, type NotificationTap } from "../../../platform/notificationsDoor";
import { scope } from "../notificationFixtures";
import { NotificationTaps, type NotificationTapsInput } from "./NotificationTaps";

const locator = { conversationId: "chat", clientMsgId: "message" };
const EXPIRED = "这条通知已失效或聊天不可访问，请在聊天列表中查看。（MOBILE-PUSH-04）";
const ELSEWHERE = "通知属于另一个账号或服务器，请在原账号中打开。";

/** The system with its last tap, and the home server's answers. */
let last: NotificationTap | undefined;
let tell: (tap: NotificationTap) => void;
let recover: ReturnType<typeof vi.fn<() => Promise<unknown>>>;
let issues: string[];
let taps: NotificationTaps;
let input: NotificationTapsInput;

beforeEach(() => {
  last = undefined;
  issues = [];
  recover = vi.fn(async () => locator);
  taps = new NotificationTaps({
    onTap: (listener) => {
      tell = (tap) => {
        last = tap;
        listener(tap);
      };
      return () => undefined;
    },
    lastTap: async () => last,
    clearLastTap: async () => {
      last = undefined;
    },
  });
  input = {
    enabled: true,
    api: {
      serverOrigin: scope.serverOrigin,
      captureNotificationRelaySession: () => ({ isExpired: () => false, post: recover }),
    },
    snapshot: { phase: "ready", scope, generation: 1 },
    signedIn: true,
    busy: false,
    reauthenticate: vi.fn(async () => undefined),
    issue: (text) => issues.push(text),
  };
});

function tap(change: Partial<RelayEnvelope> = {}): NotificationTap {
  const data = {
    schemaVersion: 1,
    kind: "velmar-relay",
    bindingId: randomUUID(),
    revision: 1,
    eventId: randomUUID(),
    ...change,
  };
  const request = { identifier: "1", trigger: { type: "push" }, content: { data } };
  return { actionIdentifier: DEFAULT_TAP, notification: { request } };
}
const update = (change: Partial<NotificationTapsInput> = {}) => {
  input = { ...input, ...change };
  taps.update(input);
};
const settle = () => new Promise((resolve) => setTimeout(resolve));
const signedOut = { api: undefined, snapshot: undefined, signedIn: false };

it("the tap that started the app leads to its chat after the sign-in, once", async () => {
  const { api, snapshot } = input;
  last = tap();
  update(signedOut);
  await settle();
  expect(taps.getSnapshot()).toEqual({ pending: true });
  update({ api, snapshot, signedIn: true, busy: true });
  await settle();
  expect(recover).not.toHaveBeenCalled();
  update({ busy: false });
  await settle();
  const { chat, pending } = taps.getSnapshot();
  expect(chat).toMatchObject({ conversationId: "chat", scopeKey: scope.scopeKey, generation: 1 });
  expect(pending).toBe(false);
  expect(last).toBeUndefined();

  const identity = { ...locator, scopeKey: scope.scopeKey, generation: 1 };
  expect(await taps.matchesTappedMessage(identity)).toBe(true);
  expect(await taps.matchesTappedMessage({ ...identity, clientMsgId: "other" })).toBe(false);
});

it("a tap made in one account is never opened in another", async () => {
  update({ busy: true });
  tell(tap());
  const other = createAccountScope({ ...scope, userId: randomUUID() });
  update({ busy: false, snapshot: { phase: "ready", scope: other, generation: 2 } });
  await settle();
  expect(recover).not.toHaveBeenCalled();
  expect(issues).toEqual([ELSEWHERE]);
  expect(taps.getSnapshot()).toEqual({ pending: false });
});

it("a tap whose sign-in has expired is followed after the next one", async () => {
  recover.mockRejectedValueOnce(new CoreError("HTTP_ERROR", "", { status: 401 }));
  update();
  tell(tap());
  await settle();
  expect(input.reauthenticate).toHaveBeenCalledTimes(1);
  expect(taps.getSnapshot().pending).toBe(true);
  const { api, snapshot } = input;
  update(signedOut);
  update({ api, snapshot, signedIn: true });
  await settle();
  expect(taps.getSnapshot().chat?.conversationId).toBe("chat");
  expect(issues).toEqual([]);
});

it.each([
  [
    "the server knows nothing of",
    () => Promise.reject(new CoreError("HTTP_ERROR", "", { status: 404 })),
  ],
  ["the server answers wrongly", async () => ({ ...locator, more: 1 })],
  ["found no connection", () => Promise.reject(new CoreError("NETWORK_ERROR", "无法连接服务器。"))],
])("a tap that %s is dropped, and taken again only from the person", async (_, answer) => {
  recover.mockImplementationOnce(answer);
  const expired = tap();
  update();
  tell(expired);
  await settle();
  expect(issues).toEqual([EXPIRED]);
  await taps.matchesTappedMessage({ ...locator, scopeKey: scope.scopeKey, generation: 1 });
  expect(recover).toHaveBeenCalledTimes(1);
  tell(expired);
  await settle();
  expect(taps.getSnapshot().chat).toBeDefined();
});

it("nothing is followed in a build without it", async () => {
  last = tap();
  update({ enabled: false });
  await settle();
  expect(taps.getSnapshot()).toEqual({ pending: false });
  expect(recover).not.toHaveBeenCalled();
});
