import { describe, expect, it } from "vitest";
import { createReplyReference, toRevokedMessage } from "./chatMessage";
import { MessageRevocationRegistry, revocationMatchesMessage } from "./MessageRevocationRegistry";
import { groupText, text } from "./messageFixtures";

const notice = {
  scopeKey: "account",
  clientMsgId: "c1",
  senderId: "peer",
  sequence: 7,
  recipientKind: "user" as const,
  revokerId: "peer",
  revokedAtMs: 2000,
};

describe("MessageRevocationRegistry", () => {
  it.each([
    ["the named message", {}, { sequence: 7 }, true],
    ["another sequence", {}, { sequence: 5 }, false],
    ["no sequence, no other proof", {}, {}, false],
    ["no sequence, the same time", { sourceSentAtMs: 1000 }, {}, true],
    ["no sequence, the named chat", { conversationId: "chat" }, {}, true],
    ["another chat", { conversationId: "elsewhere" }, { sequence: 7 }, false],
    ["another time", { sourceSentAtMs: 999 }, { sequence: 7 }, false],
    ["a group", {}, groupText({ sequence: 7 }), false],
  ])("matches %s as it should", (_name, extra, fields, revoked) => {
    const registry = new MessageRevocationRegistry();
    registry.add({ ...notice, ...extra });
    const message = text(fields);
    expect(registry.redact(message).kind).toBe(revoked ? "revoked" : "text");
    expect(revocationMatchesMessage({ ...notice, ...extra }, message)).toBe(revoked);
  });

  it("binds a notice without a chat to the first chat in which it matches", () => {
    const registry = new MessageRevocationRegistry();
    registry.add(notice);
    const here = text({ sequence: 7 });
    expect(registry.redactNormalized(here)).toMatchObject({ revokerId: "peer", revokedAtMs: 2000 });
    expect(registry.redactNormalized(text({ sequence: 7, conversationId: "b" })).kind).toBe("text");
  });

  it("redacts quotes of what it has seen revoked, and gives known results back", () => {
    const registry = new MessageRevocationRegistry();
    const reply = text({ clientMsgId: "c2", replyTo: createReplyReference(text({})) });
    expect(registry.redactNormalized(reply)).toBe(reply);
    const revoked = toRevokedMessage(text({}), { revokerId: "admin", revokedAtMs: 5 });
    expect(registry.redactNormalized(revoked)).toBe(revoked);
    const redacted = registry.redactNormalized(reply);
    expect(redacted).toMatchObject({ text: "hello", replyTo: { state: "revoked" } });
    expect(JSON.stringify(redacted)).not.toContain('"available"');
    expect(registry.redactNormalized(redacted)).toBe(redacted);
    registry.clear();
    expect(registry.redactNormalized(reply)).toBe(reply);
  });

  it("refuses a malformed notice", () => {
    expect(() => new MessageRevocationRegistry().add({ ...notice, sequence: 0 })).toThrow(
      "撤回通知格式不正确。",
    );
  });
});
