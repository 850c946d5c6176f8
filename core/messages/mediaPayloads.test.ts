import { describe, expect, it } from "vitest";
import {
  decodePrivateAttachmentCustom,
  decodePrivateImageCustom,
  samePrivateImageReference,
} from "./mediaPayloads";
import { INSTANCE_ID, imageMessage } from "./messageFixtures";

const image = imageMessage({}).image;
const context = {
  instanceId: INSTANCE_ID,
  ownUserId: "me",
  senderId: "peer",
  recipient: { kind: "user" as const, id: "peer" },
};
const element = { data: JSON.stringify(image), extension: "velmar.image.v1", description: "" };
const { recipientUserId: _peer, ...bare } = image as { recipientUserId: string };
const groupImage = { ...bare, schemaVersion: 2, groupId: "g1", groupCreatedAtMs: 5 };
const groupElement = { ...element, data: JSON.stringify(groupImage), extension: "velmar.image.v2" };
const group = { ...context, recipient: { kind: "group" as const, id: "g1" } };

describe("the payload of a received picture", () => {
  it("gives the picture of the chat that it was uploaded for", () => {
    expect(decodePrivateImageCustom(element, context)).toEqual(image);
    expect(decodePrivateImageCustom(groupElement, group)).toEqual(groupImage);
  });

  it.each([
    ["another server", element, { ...context, instanceId: image.mediaId }],
    ["a group", element, group],
    ["another sender", element, { ...context, senderId: "third" }],
    ["another receiver", element, { ...context, ownUserId: "third" }],
    ["another group", groupElement, { ...group, recipient: { kind: "group" as const, id: "g2" } }],
    ["the wrong version", { ...groupElement, extension: "velmar.image.v1" }, group],
    ["bad JSON", { ...element, data: "{" }, context],
    ["a further key", { ...element, extra: 1 }, context],
    ["a long description", { ...element, description: "x".repeat(257) }, context],
  ])("refuses %s", (_name, value, where) => {
    expect(decodePrivateImageCustom(value, where)).toBe(undefined);
    expect(decodePrivateAttachmentCustom(value, where)).toBe(undefined);
  });

  it("compares pictures down to their renditions", () => {
    const reordered = Object.fromEntries(Object.entries(image).reverse());
    expect(samePrivateImageReference(image, reordered)).toBe(true);
    const other = { ...image, full: { ...image.full, byteLength: 1 } };
    expect(samePrivateImageReference(image, other)).toBe(false);
  });
});
