import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createAccountScope } from "../../core/kernel/accountScope";
import type { TextMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import { contactShareLink } from "../../core/social/contacts/shareLinks";
import { FakePhone, preferences, SignedIn, scope, textMessage } from "./notificationFixtures";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const settled = () => vi.advanceTimersByTimeAsync(0);

it("tells of a new message, once", async () => {
  const ann = new SignedIn();
  ann.receive({ text: "Are you there?" });
  ann.report({});
  await settled();
  ann.report({}, true);
  await settled();
  expect(ann.phone.texts).toEqual(["ann: Are you there?"]);
});

it("tells of nothing that was there when the person came", async () => {
  const phone = new FakePhone();
  const ann = new SignedIn(phone);
  ann.draw({ preferences: undefined });
  ann.hold({});
  ann.draw({ preferences: preferences() });
  ann.report({});
  await settled();
  expect(phone.texts).toEqual([]);
});

describe("is silent about", () => {
  const cases: Record<string, (app: SignedIn) => void> = {
    "messages of the person's own": (app) => app.receive({ senderId: "me" }),
    "the chat on the screen": (app) => {
      app.draw({ activeConversationId: "ann" });
      app.receive({});
    },
    "a muted chat": (app) => {
      app.session.changeChat("ann", { notificationsMuted: true });
      app.receive({});
    },
    "a deleted friend": (app) => {
      app.draw({ suppressedUserIds: new Set(["ann"]) });
      app.receive({});
    },
    "everything, with notifications off": (app) => {
      app.draw({ preferences: preferences({ enabled: false }) });
      app.receive({});
    },
    "everything, before the preferences are known": (app) => {
      app.draw({ preferences: undefined });
      app.receive({});
    },
    "a chat that was read elsewhere meanwhile": (app) => {
      app.hold({});
      app.session.changeChat("ann", { unreadCount: 0 });
      app.report({});
    },
    "another account's messages": (app) => {
      app.hold({});
      app.report({ scopeKey: app.session.snapshot.scope?.scopeKey.replace("me", "you") ?? "" });
    },
  };
  it.each(Object.entries(cases))("%s", async (_, happen) => {
    const app = new SignedIn();
    happen(app);
    await settled();
    expect(app.phone.texts).toEqual([]);
  });

  it("a message for good that came while the system allowed none", async () => {
    const app = new SignedIn();
    app.phone.allowed = false;
    app.receive({});
    await settled();
    app.phone.allowed = true;
    app.receive({ clientMsgId: "m2", text: "Second" });
    await settled();
    expect(app.phone.texts).toEqual(["ann: Second"]);
  });
});

it.each([
  { name: "now", isMissed: false },
  { name: "while the line was away", isMissed: true },
])("tells of the message that brings a deleted chat back, $name", async ({ isMissed }) => {
  const app = new SignedIn();
  app.session.changeChat("ann", { historyCleared: true });
  if (isMissed) app.session.change({ phase: "syncing" });
  app.receive({}, isMissed);
  await settled();
  // The chat's row follows its message.
  app.session.changeChat("ann", { historyCleared: false, unreadCount: 1 });
  app.session.change({ phase: "ready" });
  await settled();
  expect(app.phone.texts).toEqual(["ann: Hello"]);
});

it("leaves what another window told of while the chat's row is still to come", async () => {
  const app = new SignedIn();
  app.receive({ sequence: 2 });
  await settled();
  const other = new SignedIn(app.phone);
  const latestMessage = textMessage({ clientMsgId: "m0", sequence: 1 });
  other.session.changeChat("ann", { unreadCount: 0, latestMessage });
  other.session.change({ messages: [textMessage({ sequence: 2 })] });
  await vi.advanceTimersByTimeAsync(300);
  expect(app.phone.texts).toEqual(["ann: Hello"]);
});

it("leaves what it told of after the chat was cleared elsewhere", async () => {
  const app = new SignedIn();
  app.receive({});
  await settled();
  // The chat's row follows in two steps.
  app.session.changeChat("ann", { historyCleared: true, unreadCount: 0 });
  await vi.advanceTimersByTimeAsync(300);
  app.session.changeChat("ann", { historyCleared: false, unreadCount: 1 });
  await settled();
  expect(app.phone.texts).toEqual(["ann: Hello"]);
});

it("leaves what it has just told of in a cleared chat, though the app is drawn later", async () => {
  const app = new SignedIn();
  const { system } = app.phone;
  const { presented } = system;
  system.presented = () => new Promise((resolve) => setTimeout(() => resolve(presented()), 10));
  app.session.changeChat("ann", { historyCleared: true });
  app.isBusy = true;
  app.session.changeChat("ann", { historyCleared: false });
  app.receive({});
  await vi.advanceTimersByTimeAsync(100);
  expect(app.phone.texts).toEqual(["ann: Hello"]);
});

it("tells of what came after the chat was unmuted elsewhere", async () => {
  const app = new SignedIn();
  const latestMessage = textMessage({ clientMsgId: "m0", sequence: 1 });
  app.session.changeChat("ann", { notificationsMuted: true, latestMessage });
  app.receive({ sequence: 2 });
  await settled();
  // The chat's row follows its message.
  const [newest] = app.session.snapshot.messages;
  app.session.changeChat("ann", { notificationsMuted: false, latestMessage: newest });
  await settled();
  expect(app.phone.texts).toEqual(["ann: Hello"]);
});

it("tells of the chat on the screen while the app is not in front", async () => {
  const app = new SignedIn();
  app.draw({ activeConversationId: "ann" });
  app.phone.appState.turn(false);
  app.receive({});
  await settled();
  expect(app.phone.texts).toEqual(["ann: Hello"]);
});

it("tells of the new message alone after a sleep in which others were read on a computer", async () => {
  const app = new SignedIn();
  const names = ["read", "read too", "new"];
  for (const clientMsgId of names) {
    app.hold({ clientMsgId, text: clientMsgId });
    app.session.changeChat("ann", { unreadCount: 0 });
  }
  for (const clientMsgId of names) app.report({ clientMsgId });
  const latestMessage = app.session.snapshot.messages.at(-1);
  app.session.changeChat("ann", { unreadCount: 1, latestMessage });
  await settled();
  expect(app.phone.texts).toEqual(["ann: new"]);
});

it("shows a burst whole, three at a time, each once", async () => {
  const app = new SignedIn();
  app.phone.delay = () => new Promise((resolve) => setTimeout(resolve, 5));
  const ids = Array.from({ length: 10 }, (_, index) => `m${index}`);
  for (const clientMsgId of ids) app.receive({ clientMsgId, text: clientMsgId });
  await vi.advanceTimersByTimeAsync(100);
  expect(app.phone.texts).toEqual(ids.map((id) => `ann: ${id}`));
  expect(app.phone.showing.most).toBe(3);
});

it("tells of the newest of hundreds, whatever comes in muted chats", async () => {
  const app = new SignedIn();
  app.phone.delay = () => new Promise((resolve) => setTimeout(resolve, 5));
  const ids = Array.from({ length: 300 }, (_, index) => `m${index}`);
  const muted = { conversationId: "ben", recipient: { kind: "user", id: "ben" } } as const;
  app.session.changeChat("ben", { notificationsMuted: true });
  app.session.change({ phase: "syncing" });
  for (const clientMsgId of ids) app.receive({ clientMsgId, text: clientMsgId }, true);
  for (const clientMsgId of ids)
    app.receive({ ...muted, clientMsgId: `of ben ${clientMsgId}` }, true);
  app.session.change({ phase: "ready" });
  await vi.advanceTimersByTimeAsync(2000);
  expect(app.phone.texts).toEqual(ids.slice(-20).map((id) => `ann: ${id}`));
  expect(app.phone.showing.most).toBe(3);
});

it("tells of a single message, however much comes in another chat after it", async () => {
  const app = new SignedIn();
  app.session.change({ phase: "syncing" });
  const ben = {
    conversationId: "ben",
    senderId: "ben",
    recipient: { kind: "user", id: "ben" },
  } as const;
  app.receive({ ...ben, clientMsgId: "single" }, true);
  const ids = Array.from({ length: 30 }, (_, index) => `m${index}`);
  for (const clientMsgId of ids) app.receive({ clientMsgId, text: clientMsgId }, true);
  app.session.change({ phase: "ready" });
  await settled();
  expect(app.phone.texts).toEqual(["ben: Hello", ...ids.slice(-19).map((id) => `ann: ${id}`)]);
});

it.each<[string, Partial<TextMessage>, Partial<ReturnType<typeof preferences>["notifications"]>]>([
  ["ann: Hello", {}, {}],
  ["Pelio Chat: You have a new message", {}, { preview: false }],
  [`ann: ${"a".repeat(79)}`, { text: `${"a".repeat(79)}😀` }, {}],
  [`ann: ${"a".repeat(78)}😀`, { text: `${"a".repeat(78)}😀b` }, {}],
  [`ann: Contact card · ${"Ann ".repeat(20)}Lee`, { text: card(`${"Ann ".repeat(20)}Lee`) }, {}],
])("says %s", async (text, fields, wanted) => {
  const app = new SignedIn();
  app.draw({ preferences: preferences(wanted) });
  app.receive(fields);
  await settled();
  expect(app.phone.texts).toEqual([text]);
});

function card(displayName: string): string {
  return contactShareLink({ instanceId: scope.instanceId, userId: "cid", displayName });
}

describe("takes the notifications down", () => {
  const cases: Record<string, (app: SignedIn) => void> = {
    "of a chat that was read": (app) => app.session.changeChat("ann", { unreadCount: 0 }),
    "of a message that was read before a newer one came": (app) => {
      const latestMessage = textMessage({ clientMsgId: "m3" });
      app.session.change({ messages: [...app.session.snapshot.messages, latestMessage] });
      app.session.changeChat("ann", { unreadCount: 1, latestMessage });
    },
    "of a chat that was muted": (app) =>
      app.session.changeChat("ann", { notificationsMuted: true } as Partial<ConversationSummary>),
    "of a group that was left": (app) => {
      const { conversations, messages } = app.session.snapshot;
      app.session.change({
        leftGroupIds: new Set(["7"]),
        conversations: conversations.filter(({ id }) => id !== "ann"),
        messages: messages.map((message) =>
          message.clientMsgId === "m1"
            ? { ...message, recipient: { kind: "group", id: "7" } }
            : message,
        ),
      });
    },
    "of a message that was taken back": (app) =>
      app.session.change({
        messages: app.session.snapshot.messages.map((message) =>
          message.clientMsgId === "m1"
            ? { ...message, kind: "revoked", label: "消息已撤回" }
            : message,
        ),
      }),
    "of a message that is gone after a deletion": (app) =>
      app.session.change({
        messages: app.session.snapshot.messages.filter(({ clientMsgId }) => clientMsgId !== "m1"),
        messageDeletionRevision: 1,
      }),
  };
  it.each(Object.entries(cases))("%s", async (_, happen) => {
    const app = new SignedIn();
    app.receive({});
    app.receive({
      clientMsgId: "m2",
      conversationId: "ben",
      recipient: { kind: "user", id: "ben" },
    });
    await settled();
    happen(app);
    await vi.advanceTimersByTimeAsync(300);
    expect(app.phone.texts).toEqual(["ben: Hello"]);
  });

  it.each<[string, (app: SignedIn) => void]>([
    ["that may say too much", (app) => app.draw({ preferences: preferences({ preview: false }) })],
    ["at the sign-out", (app) => app.session.change({ phase: "logging-out" })],
    ["when the app of the account goes", (app) => app.leave()],
  ])("all of them %s", async (_, happen) => {
    const app = new SignedIn();
    app.receive({});
    await settled();
    expect(app.phone.shown.size).toBe(1);
    happen(app);
    await settled();
    expect(app.phone.shown.size).toBe(0);
    expect(app.issues).toEqual([]);
  });
});

it("lets them stand when only the sound changes", async () => {
  const app = new SignedIn();
  app.receive({});
  await settled();
  app.draw({ preferences: preferences({ sound: false }) });
  await settled();
  expect(app.phone.texts).toEqual(["ann: Hello"]);
});

describe("what an earlier start of the app has shown", () => {
  const others = createAccountScope({ ...scope, userId: "you" }).scopeKey;
  const message = { generation: 7, conversationId: "ann", clientMsgId: "m1", ownerId: "x" };
  const request = { generation: 7, kind: "velmar-friend-request" };
  const left = (scopeKey: string) => {
    const phone = new FakePhone();
    for (const data of [message, request]) {
      const body = "kind" in data ? "A request" : "A message";
      const content = { title: "Left", body, sound: true, data: { ...data, scopeKey } };
      phone.shown.set(body, { ...content, subject: body, channelId: "messages" });
    }
    return phone;
  };

  it("goes when it is another account's, unless a window is signed in to that", async () => {
    const phone = left(others);
    const takeBack = phone.openWindows.say(others);
    new SignedIn(phone).leave();
    await settled();
    expect(phone.shown.size).toBe(2);
    takeBack();
    new SignedIn(phone);
    await settled();
    expect(phone.shown.size).toBe(0);
  });

  it("stays while another window is open, which may know of newer messages", async () => {
    const phone = left(scope.scopeKey);
    Object.assign(phone.system, { isOpenElsewhere: async () => true });
    new SignedIn(phone);
    await vi.advanceTimersByTimeAsync(1000);
    expect(phone.shown.size).toBe(2);
  });

  it("goes when the person wants less to be said", async () => {
    const app = new SignedIn(left(scope.scopeKey));
    app.session.changeChat("ann", { unreadCount: 1 });
    await settled();
    expect(app.phone.shown.size).toBe(2);
    app.draw({ preferences: preferences({ preview: false }) });
    await settled();
    expect(app.phone.texts).toEqual(["Left: A request"]);
  });

  it("leads to its page, and goes when it is read", async () => {
    const app = new SignedIn(left(scope.scopeKey));
    app.session.changeChat("ann", { unreadCount: 1 });
    await settled();
    app.phone.tap(app.phone.tapOf("A message"));
    app.phone.tap(app.phone.tapOf("A request"));
    expect(app.opened).toEqual(["ann", "friend requests"]);
    app.session.changeChat("ann", { unreadCount: 0 });
    await vi.advanceTimersByTimeAsync(300);
    expect(app.phone.texts).toEqual(["Left: A request"]);
  });
});

it("is silent about what another window shows", async () => {
  const [here, there] = [new SignedIn(), new SignedIn()];
  there.phone.openWindows.said = here.phone.openWindows.said;
  here.draw({ activeConversationId: "ann" });
  there.receive({});
  await settled();
  here.phone.appState.turn(false);
  there.receive({ clientMsgId: "m2", text: "Away" });
  await settled();
  here.phone.appState.turn(true);
  here.draw({ activeConversationId: undefined, activeApplication: { kind: "friend-requests" } });
  there.request();
  there.receive({ clientMsgId: "m3", text: "Elsewhere" });
  await settled();
  expect(there.phone.texts).toEqual(["ann: Away", "ann: Elsewhere"]);
});

describe("when the connection goes", () => {
  it("a notification that is being prepared comes after its return, once", async () => {
    const app = new SignedIn();
    const answer = app.phone.hang();
    for (const clientMsgId of ["a", "b", "c", "d"]) app.receive({ clientMsgId, text: clientMsgId });
    await settled();
    app.session.change({ phase: "reconnecting" });
    answer();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(app.phone.texts).toEqual([]);
    app.session.change({ phase: "ready" });
    await settled();
    expect(app.phone.texts).toEqual(["ann: a", "ann: b", "ann: c", "ann: d"]);
  });

  it("a notification that is just shown stays", async () => {
    const app = new SignedIn();
    app.phone.answering = () => new Promise((resolve) => setTimeout(resolve, 50));
    app.receive({});
    await settled();
    app.session.change({ phase: "reconnecting" });
    await vi.advanceTimersByTimeAsync(1000);
    app.session.change({ phase: "ready" });
    await vi.advanceTimersByTimeAsync(1000);
    expect(app.phone.texts).toEqual(["ann: Hello"]);
  });

  it("unread messages that are found afterwards notify, also before the session has them", async () => {
    const app = new SignedIn();
    app.session.change({ phase: "syncing" });
    app.report({}, true);
    app.session.change({ phase: "ready" });
    await settled();
    expect(app.phone.texts).toEqual([]);
    app.hold({});
    await settled();
    expect(app.phone.texts).toEqual(["ann: Hello"]);
  });
});

it("does not tell again of a message that was read elsewhere while it was being shown", async () => {
  const app = new SignedIn();
  const answer = app.phone.hang();
  app.receive({});
  await settled();
  app.session.changeChat("ann", { unreadCount: 0 });
  answer();
  await settled();
  app.receive({ clientMsgId: "m2", text: "Second" });
  await settled();
  expect(app.phone.texts).toEqual(["ann: Second"]);
});

it("says that the system does not answer, and goes on with the next message", async () => {
  const app = new SignedIn();
  const answer = app.phone.hang();
  app.receive({});
  await vi.advanceTimersByTimeAsync(10_000);
  expect(app.issues).toEqual(["本机通知显示失败，请在通知设置中检查系统权限。（MOBILE-NOT-01）"]);
  answer();
  app.receive({ clientMsgId: "m2", text: "Second" });
  await settled();
  expect(app.phone.texts).toEqual(["ann: Hello", "ann: Second"]);
});

describe("a tap", () => {
  it("opens the chat, once", async () => {
    const app = new SignedIn();
    app.receive({});
    await settled();
    const tap = app.phone.tapOf("Hello");
    app.phone.tap({ ...tap, actionIdentifier: "reply" });
    app.phone.tap(tap);
    app.phone.tap(tap);
    expect(app.opened).toEqual(["ann"]);
  });

  it("that started the app leads on when the chats are there, once", async () => {
    const phone = new FakePhone();
    const before = new SignedIn(phone);
    before.receive({});
    before.request();
    await settled();
    const [message, request] = [phone.tapOf("Hello"), phone.tapOf("You have a new friend request")];
    before.leave();
    for (const [tap, opened] of [
      [message, "ann"],
      [request, "friend requests"],
    ] as const) {
      const app = new SignedIn(phone);
      app.session.change({ phase: "syncing" });
      app.draw({ preferences: undefined });
      phone.startingTap = tap;
      app.session.change({ phase: "ready" });
      app.draw({ preferences: preferences() });
      await settled();
      app.session.change({ phase: "reconnecting" });
      app.session.change({ phase: "ready" });
      await settled();
      expect(app.opened).toEqual([opened]);
      expect(phone.startingTap).toBeUndefined();
      app.leave();
    }
  });
});

it("hands over a tap whose chat is not listed yet, once", async () => {
  const phone = new FakePhone();
  const before = new SignedIn(phone);
  before.receive({});
  await settled();
  phone.startingTap = phone.tapOf("Hello");
  before.leave();
  const app = new SignedIn(phone);
  app.session.change({ phase: "syncing", conversations: [] });
  await settled();
  app.session.change({ phase: "ready" });
  await settled();
  app.session.change({ phase: "syncing" });
  app.session.change({ phase: "ready" });
  await settled();
  expect(app.opened).toEqual(["unlisted ann"]);
});

describe("requests", () => {
  const group = { kind: "group-requests", groupId: "g" } as const;

  it("notify once and lead to their page", async () => {
    const app = new SignedIn();
    app.request();
    app.request();
    app.request({ target: group });
    await settled();
    expect(app.phone.texts).toEqual([
      "Pelio Chat: You have a new friend request",
      "Pelio Chat: New group join request",
    ]);
    app.phone.tap(app.phone.tapOf("New group join request"));
    app.phone.tap(app.phone.tapOf("New group join request"));
    app.phone.tap(app.phone.tapOf("You have a new friend request"));
    expect(app.opened).toEqual(["requests of g", "friend requests"]);
  });

  it("do not notify while the person looks at them", async () => {
    const app = new SignedIn();
    app.draw({ activeApplication: group });
    app.request({ target: group });
    await settled();
    expect(app.phone.texts).toEqual([]);
    app.request({ target: { ...group, groupId: "other" } });
    await settled();
    expect(app.phone.texts).toHaveLength(1);
    app.phone.appState.turn(false);
    app.request({ target: group });
    await settled();
    expect(app.phone.texts).toHaveLength(2);
  });
});

it("keeps the count, and takes it away with the account", async () => {
  const app = new SignedIn();
  app.draw({ badgeCount: 7 });
  expect(app.phone.badge).toBe(7);
  app.session.change({ phase: "logging-out" });
  expect(app.phone.badge).toBe(0);
  app.session.change({ phase: "ready" });
  expect(app.phone.badge).toBe(7);
  app.leave();
  expect(app.phone.badge).toBe(0);
});
