import { describe, expect, it } from "vitest";
import { createReplyReference, toRevokedMessage } from "../chatMessage";
import { imageMessage, text } from "../messageFixtures";
import { mergeNormalizedMessages } from "./historyOrder";
import { mergeMessage, sameReplay } from "./mergeMessage";

describe("mergeMessage", () => {
  const quote = createReplyReference(text({ clientMsgId: "q" }));
  const { text: _quoted, ...identity } = quote;
  const revokedQuote = { ...identity, state: "revoked" as const };
  const sending = text({ status: "sending", sequence: 12 });
  it.each([
    ["keeps a sequence over 0", sending, text({ sequence: 0 }), { sequence: 12 }],
    ["takes a new sequence", sending, text({ sequence: 15 }), { sequence: 15 }],
    [
      "keeps the earliest reading",
      text({ isRead: true, readAtMs: 1000 }),
      text({ readAtMs: 900 }),
      { isRead: true, readAtMs: 900 },
    ],
    [
      "keeps the higher edit",
      text({ editRevision: 3, text: "third" }),
      text({ editRevision: 2, text: "second", isRead: true }),
      { text: "third", isRead: true },
    ],
    [
      "revokes an edited text",
      text({ editRevision: 3 }),
      toRevokedMessage(text({}), { revokerId: "admin" }),
      { kind: "revoked", revokerId: "admin" },
    ],
    [
      "never brings a revoked message back",
      toRevokedMessage(text({}), { revokerId: "admin" }),
      text({ serverMsgId: "s1" }),
      { kind: "revoked", revokerId: "admin", serverMsgId: "s1" },
    ],
    [
      "keeps a quote revoked",
      text({ replyTo: revokedQuote }),
      text({ replyTo: quote }),
      { replyTo: revokedQuote },
    ],
    [
      "keeps what only the older copy knows",
      text({ senderName: "Ann", serverMsgId: "s1" }),
      text({}),
      { senderName: "Ann", serverMsgId: "s1" },
    ],
  ])("%s", (_name, existing, incoming, expected) => {
    expect(mergeMessage(existing, incoming)).toMatchObject(expected);
  });

  it("leaves a confirmed message alone when the copy is older, foreign or of another picture", () => {
    const confirmed = text({ senderName: "Ann" });
    expect(mergeMessage(confirmed, text({ status: "pending" }))).toBe(confirmed);
    const forged = text({ senderId: "mallory", text: "forged", serverMsgId: "s9" });
    expect(mergeMessage(confirmed, forged)).toBe(confirmed);
    const picture = imageMessage({});
    const other = imageMessage({ image: { ...picture.image, createdAtMs: 901 } });
    expect(mergeMessage(picture, other)).toBe(picture);
    expect(sameReplay(picture, mergeMessage(picture, structuredClone(picture)))).toBe(true);
  });
});

it("joins copies that share their ids only through a third one", () => {
  const own = text({ clientMsgId: "a", status: "sending" });
  const live = text({ clientMsgId: "b", serverMsgId: "s", sentAtMs: 5 });
  const link = text({ clientMsgId: "a", serverMsgId: "s" });
  const later = text({ clientMsgId: "z", sentAtMs: 2000 });
  const merged = mergeNormalizedMessages([own, live], [later, link]);
  expect(merged.map((row) => row.serverMsgId)).toEqual(["s", undefined]);
});

it("tells a change from a replay", () => {
  const message = text({ isRead: true });
  expect(sameReplay(message, { ...message, recipient: { ...message.recipient } })).toBe(true);
  expect(sameReplay(message, { ...message, isRead: false })).toBe(false);
  expect(sameReplay(message, { ...message, senderName: "Ann" })).toBe(false);
});
