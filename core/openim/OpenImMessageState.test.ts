import { beforeEach, describe, expect, it } from "vitest";
import type { TextMessage } from "../messages/chatMessage";
import { text } from "../messages/messageFixtures";
import { OpenImMessageState, revokedTime } from "./OpenImMessageState";

const message = (change: Partial<TextMessage> = {}) =>
  text({ clientMsgId: "m", sequence: 5, ...change });

const notice = (change: object = {}) => ({
  clientMsgID: "m",
  sourceMessageSendID: "peer",
  sourceMessageSendTime: 1000,
  seq: 5,
  sessionType: 1,
  revokerID: "peer",
  revokeTime: 1_700_000_000,
  ...change,
});

let state: OpenImMessageState;
beforeEach(() => {
  state = new OpenImMessageState();
});

describe("revocations", () => {
  it("find their chat, and redact what is known and what comes later", () => {
    state.remember(message());
    expect(state.receiveRevocation(notice(), "account")).toMatchObject({
      conversationId: "chat",
      revokedAtMs: 1_700_000_000_000,
    });
    expect(state.get("chat", "m")?.kind).toBe("revoked");

    state.receiveRevocation(notice({ clientMsgID: "later" }), "account");
    expect(state.remember(message({ clientMsgId: "later" })).kind).toBe("revoked");
  });

  it("are refused when they fit two messages, or none by its time", () => {
    state.remember(message());
    expect(() => state.receiveRevocation(notice({ sourceMessageSendTime: 1 }), "account")).toThrow(
      "撤回通知与原消息时间不一致。",
    );
    state.remember(message({ conversationId: "other" }));
    expect(() => state.receiveRevocation(notice(), "account")).toThrow(
      "撤回通知无法唯一对应已加载会话。",
    );
  });

  it("inside a message must be about that message", () => {
    const raw = (detail: object) => ({ notificationElem: { detail: JSON.stringify(detail) } });
    expect(state.revoked(message(), raw(notice()))).toMatchObject({ revokerId: "peer" });
    expect(state.revoked(message(), {})).not.toHaveProperty("revokerId");
    expect(() => state.revoked(message(), raw(notice({ seq: 6 })))).toThrow(
      "撤回消息详情与原消息不一致。",
    );
  });

  it.each([
    [999_999_999_999, 999_999_999_999_000],
    [1_000_000_000_000, 1_000_000_000_000],
  ])("read the time %d as %d", (value, time) => expect(revokedTime(value)).toBe(time));

  it.each([8_640_000_000_000_001, -1, 1.5, "1", undefined])("refuse the time %j", (value) => {
    expect(() => revokedTime(value)).toThrow("撤回通知时间无效。");
  });
});

describe("quotes", () => {
  it("show the stored message, not the copy that came with the quote", () => {
    const copy = message({ text: "forged" });
    expect(state.replyReference(copy)).toMatchObject({ state: "unavailable" });
    state.remember(message());
    expect(state.replyReference(copy)).toMatchObject({ state: "available", text: "hello" });
    state.quoteUnavailable("chat", "m");
    expect(state.replyReference(copy)).toMatchObject({ state: "unavailable" });
    state.remember(message());
    state.receiveRevocation(notice(), "account");
    expect(state.replyReference(copy)).toMatchObject({ state: "revoked" });
  });

  it("of a message under a foreign name are refused", () => {
    state.remember(message());
    expect(() => state.replyReference(message({ senderId: "someone" }))).toThrow(
      "引用快照与真实原消息身份不一致。",
    );
  });
});
