/*
 * Writes contact and group links and reads them back, then damages them one way at a time. A link
 * that breaks a rule must give undefined rather than throw, so that the message can still be shown
 * as text. Writing is the opposite: a card that does not fit throws.
 */
import { expect, it } from "vitest";
import { groupInvitationLink, parseGroupInvitation } from "./groupInvitationLink";
import { contactShareLink, parseContactShare, parseMessageCard } from "./shareLinks";

const instanceId = "11111111-1111-4111-8111-111111111111";
/**
 * The name holds &, = and #, which would break up the query if they were written unescaped.
 */
const contact = { instanceId, userId: "100001", displayName: "安 & Bo=#1" };
const invitation = {
  instanceId,
  groupId: "g1",
  groupCreatedAtMs: 1000,
  name: "Town hall",
  presentation: "link" as const,
};

it("reads back the cards it has written", () => {
  const link = contactShareLink({ ...contact, displayName: ` ${contact.displayName} ` });
  expect(parseMessageCard(link)).toEqual(contact);
  expect(groupInvitationLink(invitation)).toBe(
    `velmar-chat://group?instance=${instanceId}&group=g1&generation=1000&name=Town+hall&view=link`,
  );
  expect(parseMessageCard(groupInvitationLink(invitation))).toEqual(invitation);
});

/**
 * The short values let each replacement below hit exactly one field.
 */
const link = contactShareLink({ instanceId, userId: "u", displayName: "n" });
it.each([
  ["capital letters", link.replace("velmar", "VELMAR")],
  ["a path", link.replace("contact?", "contact/?")],
  ["a fragment", `${link}#x`],
  ["a fourth field", `${link}&x=1`],
  ["a field given twice", link.replace("user=u", "name=u")],
  ["an empty name", link.replace("name=n", "name=")],
  ["an id that no account can have", link.replace("user=u", "user=a+b")],
  ["a foreign instance id", link.replace(instanceId, "1")],
  ["too many characters", link + "n".repeat(4097 - link.length)],
  ["words around it", `see ${link}`],
])("takes a link with %s for plain text", (_fault, text) => {
  expect(parseContactShare(text)).toBeUndefined();
  expect(parseMessageCard(text)).toBeUndefined();
});

// The text goes through Number, so "1e3" is read as 1000, while an empty one becomes 0 and is
// refused as not positive.
it.each([
  ["1e3", 1000],
  ["0", undefined],
  ["-1", undefined],
  ["1.5", undefined],
  ["", undefined],
])("reads the generation %j as %s", (generation, expected) => {
  const text = groupInvitationLink(invitation).replace("=1000", `=${generation}`);
  expect(parseGroupInvitation(text)?.groupCreatedAtMs).toBe(expected);
});

it("refuses to write a link that nobody could read", () => {
  // Percent-encoded as UTF-8, this character takes nine characters, so the two fields alone need 2
  // × 256 × 9 = 4608, although each has just 256 before encoding.
  const long = "字".repeat(256);
  expect(() => contactShareLink({ instanceId, userId: long, displayName: long })).toThrow(
    "Contact share link is too long",
  );
});
