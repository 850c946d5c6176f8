import { createHash } from "node:crypto";
import { expect, it } from "vitest";
import { RelayEnvelopeSchema } from "../api/relayRecords";
import { notificationSlotEventId, notificationSlotInput } from "./notificationSlot";

it("names the slot as the relay does", () => {
  expect(notificationSlotInput("instance", "binding", 2, "chat", "message")).toBe(
    '["velmar-notification-slot",1,"instance","binding",2,"chat","message"]',
  );
  const digest = "0123456789abcdef0123456789abcdef".repeat(2);
  expect(notificationSlotEventId(digest)).toBe("01234567-89ab-8def-8123-456789abcdef");
});

it("gives event ids that an envelope may carry, whatever the digest", () => {
  for (let i = 0; i < 32; i += 1) {
    const eventId = notificationSlotEventId(createHash("sha256").update(`${i}`).digest("hex"));
    expect(eventId).toMatch(/^.{14}8.{4}[89ab]/);
    const envelope = { schemaVersion: 1, kind: "velmar-relay", bindingId: eventId, revision: 1 };
    expect(RelayEnvelopeSchema.safeParse({ ...envelope, eventId }).success).toBe(true);
  }
});

it("refuses what can't be a slot", () => {
  expect(() => notificationSlotInput("instance", "binding", 0, "chat", "message")).toThrow(
    "Invalid notification slot identity",
  );
  expect(() => notificationSlotInput("instance", "binding", 1, "", "message")).toThrow(RangeError);
  expect(() => notificationSlotEventId("AB".repeat(32))).toThrow(
    "Invalid notification slot digest",
  );
});
