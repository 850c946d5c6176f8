import { expect, it } from "vitest";
import { createAccountScope } from "../../core/kernel/accountScope";
import type { NavigationAction, NotificationChat } from "../ui/page/contracts";
import { mayOpenNotification, NotificationOpening } from "./NotificationOpening";

const scope = createAccountScope({
  serverOrigin: "https://chat.example",
  instanceId: "00000000-0000-4000-8000-000000000000",
  userId: "me",
});
const here = { scope, generation: 2, phase: "ready" } as const;
const tap: NotificationChat = {
  key: "tap",
  scopeKey: scope.scopeKey,
  generation: 2,
  conversationId: "c",
  local: false,
};
const chat = {
  id: "c",
  title: "Ann",
  unreadCount: 0,
  recipient: { kind: "user", id: "ann" },
} as const;
const preferences = (enabled: boolean) => ({
  language: "system" as const,
  notifications: { enabled, sound: true, preview: true },
  privacy: { discoverable: true },
});

const nobody = new Set<string>();
const wanted = { accountPreferences: preferences(true), deletedFriends: nobody };
it.each([
  ["at once", tap, chat, here, { deletedFriends: nobody }, true],
  ["not for another account", { ...tap, scopeKey: "other" }, chat, here, wanted, false],
  ["not for an earlier sign-in", { ...tap, generation: 1 }, chat, here, wanted, false],
  ["not while connecting", tap, chat, { ...here, phase: "syncing" as const }, wanted, false],
  ["one of this device", { ...tap, local: true }, chat, here, wanted, true],
  [
    "not before the settings are known",
    { ...tap, local: true },
    chat,
    here,
    { deletedFriends: nobody },
    false,
  ],
  [
    "not with notifications off",
    { ...tap, local: true },
    chat,
    here,
    { ...wanted, accountPreferences: preferences(false) },
    false,
  ],
  [
    "not for a muted chat",
    { ...tap, local: true },
    { ...chat, notificationsMuted: true },
    here,
    wanted,
    false,
  ],
  [
    "not for a deleted friend",
    { ...tap, local: true },
    chat,
    here,
    { ...wanted, deletedFriends: new Set(["ann"]) },
    false,
  ],
])("leads to the page %s", (_, target, conversation, snapshot, account, may) => {
  expect(mayOpenNotification(target, conversation, snapshot, account)).toBe(may);
});

it("opens every tap once, and says when its chat is gone", async () => {
  const actions: NavigationAction[] = [];
  const issues: string[] = [];
  const opening = new NotificationOpening({ dispatch: (action) => actions.push(action) }, (issue) =>
    issues.push(issue),
  );
  const asked: string[] = [];
  let found: typeof chat | undefined = chat;
  const session = {
    loadConversationById: async (id: string) => {
      asked.push(id);
      return found;
    },
  };
  const settled = () => new Promise((resolve) => setTimeout(resolve));

  opening.open(session, tap, undefined);
  await settled();
  opening.open(session, tap, chat);
  opening.open(session, tap, chat);
  expect(actions).toEqual([{ type: "open-chat", conversation: chat }]);

  const inbox = { kind: "group-requests", groupId: "g" } as const;
  opening.open(session, { ...tap, key: "requests", inbox }, undefined);
  expect(actions.at(-1)).toEqual({ type: "open-incoming-requests", groupId: "g" });

  found = undefined;
  const gone = { ...tap, key: "gone" };
  opening.open(session, gone, undefined)?.();
  await settled();
  expect(issues).toEqual([]);
  opening.open(session, gone, undefined);
  await settled();
  opening.open(session, gone, undefined);
  await settled();
  expect(issues).toEqual(["通知对应的聊天暂不可访问，请在聊天列表中核对。"]);
  expect(asked).toEqual(["c", "c", "c"]);
});
