import { describe, expect, it } from "vitest";
import {
  createReplyReference,
  findCreatedFailedDraft,
  normalizeMessage,
  type TextMessage,
  toRevokedMessage,
} from "./chatMessage";
import { groupText, imageMessage, text } from "./messageFixtures";
import { sameReplyIdentity, sameReplyReference } from "./replyReference";

const malformed = "收到的消息格式不正确。";

describe("normalizeMessage", () => {
  it("gives a clean copy", () => {
    const message = normalizeMessage({ ...text({}), senderName: "  Ann " });
    expect(message.senderName).toBe("Ann");
  });

  const created = { kind: "system", event: "group-created", label: "群已创建" };
  const { text: _text, ...common } = text({});
  const { text: _groupText, ...groupCommon } = groupText({});
  it.each([
    ["no object", null],
    ["no kind", {}],
    ["an inherited name as kind", { ...text({}), kind: "constructor" }],
    ["an unknown key", { ...text({}), extra: 1 }],
    ["mentions outside a group", { ...text({}), mentions: [{ kind: "all" }] }],
    ["a group event in a direct chat", { ...common, ...created }],
    ["an event with another's label", { ...groupCommon, ...created, label: "群资料已更新" }],
    ["a picture that someone else uploaded", { ...imageMessage({}), senderId: "other" }],
    ["a group picture in another group", groupPicture("elsewhere")],
  ])("refuses %s", (_name, value) => {
    expect(() => normalizeMessage(value)).toThrow(malformed);
  });

  it("takes what belongs to the chat", () => {
    expect(normalizeMessage({ ...groupCommon, ...created }).kind).toBe("system");
    expect(normalizeMessage(groupPicture("g1")).kind).toBe("image");
    const friends = { event: "friend-added", label: "你们已成为好友，可以开始聊天了。" };
    expect(normalizeMessage({ ...common, ...friends, kind: "system" }).kind).toBe("system");
  });

  it("refuses a quote of itself or from another chat", () => {
    const quote = createReplyReference(text({ clientMsgId: "quoted" }));
    expect(normalizeMessage(text({ replyTo: quote }))).toMatchObject({ replyTo: quote });
    for (const wrong of [{ clientMsgId: "c1" }, { conversationId: "x" }, { scopeKey: "x" }]) {
      expect(() => normalizeMessage(text({ replyTo: { ...quote, ...wrong } }))).toThrow(
        "引用不属于当前实例账号与原始会话消息。",
      );
    }
  });
});

function groupPicture(groupId: string) {
  const { recipientUserId: _peer, ...image } = imageMessage({}).image as {
    recipientUserId: string;
  };
  return {
    ...imageMessage({}),
    recipient: { kind: "group", id: "g1" },
    image: { ...image, schemaVersion: 2, groupId, groupCreatedAtMs: 5 },
  };
}

describe("quotes", () => {
  it("quotes the start of a text and never half a character", () => {
    expect(createReplyReference(text({ text: "a".repeat(600) })).text).toHaveLength(512);
    const split = createReplyReference(text({ text: `${"a".repeat(511)}😀b` }));
    expect(split.text).toBe("a".repeat(511));
    expect(createReplyReference(text({ sequence: 0 }))).toMatchObject({ sequence: 0 });
    expect(() => createReplyReference(text({ status: "failed" }))).toThrow("只能回复");
  });

  it("compares what both sides know", () => {
    const a = createReplyReference(text({ sequence: 0 }));
    expect(sameReplyIdentity(a, text({ sequence: 7 }))).toBe(true);
    expect(sameReplyIdentity({ ...a, sequence: 6 }, text({ sequence: 7 }))).toBe(false);
    expect(sameReplyReference(a, { ...a, text: "other" })).toBe(false);
    expect(sameReplyReference(a, undefined)).toBe(false);
  });
});

it("keeps nothing of what a revoked message said", () => {
  const revoked = toRevokedMessage(imageMessage({ status: "failed" }), { revokerId: "admin" });
  expect(revoked).toMatchObject({ status: "server-confirmed", revokerId: "admin" });
  expect(revoked).not.toHaveProperty("image");
  expect(toRevokedMessage(revoked).revokerId).toBe("admin");
});

it("finds the failed message of a draft", () => {
  const failed = text({ status: "failed" }) as TextMessage;
  expect(findCreatedFailedDraft([failed], "c1", failed)).toBe(failed);
  expect(findCreatedFailedDraft([failed], "c1", { ...failed, text: `${failed.text} ` })).toBe(
    undefined,
  );
  expect(findCreatedFailedDraft([text({ status: "sending" })], "c1", failed)).toBe(undefined);
});
