import { expect, it } from "vitest";
import { seededRandom } from "../../../lib/seededRandom";
import type { ChatListRow } from "./chatListRows";
import { selectedConversations } from "./selectedConversations";

it("finds few and many selected chats in the order of the list", () => {
  const random = seededRandom(1);
  const rows = Array.from({ length: 60 }, (_, index): ChatListRow => {
    const id = `c${index}`;
    const recipient = { kind: "user", id } as const;
    return index % 7 === 0
      ? { kind: "target", target: recipient }
      : { kind: "conversation", conversation: { id, title: id, unreadCount: 0, recipient } };
  });
  const index = new Map(rows.map((_, position) => [`c${position}`, position]));
  for (let round = 0; round < 40; round += 1) {
    // Some are not in the list at all.
    const selected = new Set(Array.from({ length: random(60) }, () => `c${random(70)}`));
    const expected = rows.flatMap((row) =>
      row.kind === "conversation" && selected.has(row.conversation.id) ? row.conversation.id : [],
    );
    expect(selectedConversations(selected, rows, index).map(({ id }) => id)).toEqual(expected);
  }
});
