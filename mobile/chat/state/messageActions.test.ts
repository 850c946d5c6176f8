import { describe, expect, it } from "vitest";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import { imageMessage, text } from "../../../core/messages/messageFixtures";
import { contactShareLink } from "../../../core/social/contacts/shareLinks";
import { computeContextMenuPosition } from "./contextMenuPosition";
import {
  copyNativeMessageText,
  type MessageActionContext,
  type MessageActionKey,
  nativeMessageActionTarget,
  nativeMessageCanEdit,
  nativeMessageHasActions,
  nativeMessageReportTarget,
} from "./messageActionRules";

const confirmed = { serverMsgId: "s1", sequence: 7 };
const own = text({ senderId: "me", ...confirmed });

describe("which messages have actions", () => {
  it.each<[string, ChatMessage, boolean]>([
    ["a confirmed text of somebody else", text({}), true],
    ["an own failed text", text({ senderId: "me", status: "failed" }), true],
    ["an own failed image", imageMessage({ senderId: "me", status: "failed" }), true],
    ["somebody else's failed text", text({ status: "failed" }), false],
    ["a text on its way", text({ senderId: "me", status: "sending" }), false],
  ])("%s", (_, message, expected) => {
    expect(nativeMessageHasActions(message, "me")).toBe(expected);
  });

  it("only own confirmed texts can be edited, where the server lets them", () => {
    expect(nativeMessageCanEdit(own, "me", 1)).toBe(true);
    expect(nativeMessageCanEdit(own, "me", undefined)).toBe(false);
    expect(nativeMessageCanEdit(own, "me", 2)).toBe(false);
    expect(nativeMessageCanEdit(text(confirmed), "me", 1)).toBe(false);
    expect(nativeMessageCanEdit(text({ senderId: "me" }), "me", 1)).toBe(false);
    const instanceId = "11111111-1111-4111-8111-111111111111";
    const card = contactShareLink({ instanceId, userId: "ben", displayName: "Ben" });
    expect(nativeMessageCanEdit({ ...own, text: card } as ChatMessage, "me", 1)).toBe(false);
  });

  it("only what somebody else sent, and the server can find, is reported", () => {
    const chat = { conversationId: "chat", recipient: { kind: "user", id: "peer" } } as const;
    expect(nativeMessageReportTarget(text(confirmed), "me", chat)).toEqual({
      kind: "message",
      conversation: chat,
      message: { clientMsgId: "c1", ...confirmed },
    });
    expect(nativeMessageReportTarget(own, "me", chat)).toBeUndefined();
    expect(nativeMessageReportTarget(text({}), "me", chat)).toBeUndefined();
    const other = { ...chat, conversationId: "other" };
    expect(nativeMessageReportTarget(text(confirmed), "me", other)).toBeUndefined();
  });
});

describe("an action that was offered earlier", () => {
  const key: MessageActionKey = {
    scopeKey: "account",
    generation: 3,
    conversationId: "chat",
    sentAtMs: 1000,
  };
  const context = (change: Partial<MessageActionContext> = {}): MessageActionContext => ({
    active: true,
    ready: true,
    generation: 3,
    scopeKey: "account",
    conversationId: "chat",
    ownUserId: "me",
    messages: [text({ clientMsgId: "c0" }), text({ text: "edited since" })],
    ...change,
  });

  it("finds the message as it is now, and nothing anywhere else", () => {
    expect(nativeMessageActionTarget(context(), key, "c1")).toMatchObject({ text: "edited since" });
    for (const change of [
      { active: false },
      { ready: false },
      { generation: 4 },
      { scopeKey: "other" },
      { conversationId: "other" },
      { messages: [] },
    ]) {
      expect(nativeMessageActionTarget(context(change), key, "c1")).toBeUndefined();
    }
  });

  it("copies the text of that moment and tells how it went", async () => {
    const copied: string[] = [];
    const write = async (copy: string) => copied.push(copy) > 0;
    const copy = (writeText: (text: string) => Promise<boolean>, change = {}) =>
      copyNativeMessageText(key, "c1", () => context(change), writeText);
    expect(await copy(write)).toBe("copied");
    expect(copied).toEqual(["edited since"]);
    expect(await copy(async () => false)).toBe("failed");
    expect(await copy(() => Promise.reject(new Error("refused")))).toBe("failed");
    expect(await copy(write, { ready: false })).toBe("unavailable");
    expect(copied).toHaveLength(1);
  });
});

describe("the place of the menu", () => {
  const place = {
    anchor: { x: 150, y: 500, width: 200, height: 60 },
    own: true,
    itemCount: 7,
    hasDivider: true,
    containerWidth: 360,
    containerHeight: 640,
    topSafe: 32,
    bottomSafe: 0,
  };

  it.each([
    ["above a low bubble", {}, { left: 144, top: 167, placement: "above" }],
    ["below a high one", { anchor: { ...place.anchor, y: 100 } }, { top: 166, placement: "below" }],
    [
      "over a bubble that fills the screen",
      { anchor: { x: 12, y: 50, width: 200, height: 560 }, own: false },
      { left: 12, top: 301, placement: "below" },
    ],
    ["inside a narrow chat", { containerWidth: 170 }, { left: 12, width: 160 }],
  ])("is %s", (_, change, expected) => {
    expect(computeContextMenuPosition({ ...place, ...change })).toMatchObject(expected);
  });
});
