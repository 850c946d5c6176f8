import { expect, test, vi } from "vitest";
import type { NewNotification } from "./notificationsDoor";

interface Shown {
  readonly date: number;
  readonly request: { readonly identifier: string; readonly content: NewNotification };
}

const tray = vi.hoisted(() => new Map<string, Shown>());
vi.mock("react-native", () => ({ TurboModuleRegistry: { get: () => null } }));
vi.mock("expo-notifications", () => ({
  AndroidImportance: {},
  AndroidNotificationVisibility: {},
  getPresentedNotificationsAsync: async () => [...tray.values()],
  dismissNotificationAsync: async (identifier: string) => void tray.delete(identifier),
  scheduleNotificationAsync: async ({ content }: { content: NewNotification }) => {
    const date = tray.size === 0 ? 1 : Math.max(...[...tray.values()].map((each) => each.date)) + 1;
    const identifier = `${date}`;
    tray.set(identifier, { date, request: { identifier, content } });
    return identifier;
  },
}));

test("a chat that says much takes down neither a request nor the one message of another", async () => {
  const { notifications } = await import("./notifications");
  const tell = (body: string, data: Record<string, string>) =>
    notifications.schedule({ body, data, subject: body, title: "", sound: true, channelId: "" });
  await tell("A friend request", { kind: "velmar-friend-request" });
  await tell("Cid: Hello", { conversationId: "cid" });
  for (let count = 1; count <= 30; count += 1)
    await tell(`Ben: ${count}`, { conversationId: "ben" });
  const texts = [...tray.values()].map(({ request }) => request.content.body);
  expect(texts).toHaveLength(20);
  expect(texts).toEqual(expect.arrayContaining(["A friend request", "Cid: Hello", "Ben: 30"]));
});
