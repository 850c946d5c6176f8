import { describe, expect, it } from "vitest";
import { seededRandom } from "../../../lib/seededRandom";
import { text } from "../messageFixtures";
import { createChatOrganizationLookup } from "./ChatOrganizationLookup";
import type { ConversationSummary } from "./ConversationSummary";
import { ATTENTION_FOLDER_ID, attentionChange, matchesChatListFilter } from "./chatListFilter";
import { chatRowChanges, moveRow } from "./chatRowChanges";
import { selectChatRowKeys } from "./chatRowKeys";
import { selectChatRowPositions } from "./chatRowPositions";
import { selectConversationRows } from "./conversationRows";
import { type LatestMessageOverrides, updateConversationLatest } from "./latestMessageOverrides";
import { selectRecipientConversation } from "./recipientConversation";
import { selectChatRowFilter, selectChatRowsWithFolders } from "./rowSelectors";
import { rememberAppendedConversations, rememberSingleConversation } from "./snapshotConversations";

type Conversations = readonly ConversationSummary[];
type Random = (below: number) => number;
interface Row {
  readonly conversation: ConversationSummary;
  readonly sentAtMs: number;
  readonly friend: string | undefined;
}

const rowOf = (
  conversation: ConversationSummary,
  latest?: { sentAtMs: number },
  friend?: string,
) =>
  conversation.historyCleared
    ? undefined
    : { conversation, sentAtMs: latest?.sentAtMs ?? 0, friend };

describe("the chat list over random changes", () => {
  it.each(Array.from({ length: 25 }, (_, seed) => seed))(
    "is the plain sorted list (%i)",
    (seed) => {
      const random = seededRandom(seed);
      const selectRows = selectConversationRows<Row, string>(rowOf);
      const selectUnread = selectChatRowFilter<Row>("unread");
      const selectFramed = selectChatRowsWithFolders<Row>([], [{ kind: "user", id: "absent" }]);
      const keyOf = (row: Row | { kind: string }) =>
        "conversation" in row ? row.conversation.id : row.kind;
      const selectKeys = selectChatRowKeys(keyOf);
      const selectPositions = selectChatRowPositions(keyOf);
      const selectPeer = selectRecipientConversation({ kind: "user", id: "u3" });
      let conversations: Conversations = [];
      let overrides: LatestMessageOverrides = new Map();
      let friends: ReadonlyMap<string, string> = new Map();
      let [rows, unread, keys]: [readonly Row[], readonly Row[], readonly string[]] = [[], [], []];

      for (let step = 0; step < 150; step += 1) {
        if (random(4) > 0) conversations = changedList(conversations, random);
        if (random(4) === 0) overrides = updateConversationLatest(overrides, someLatest(random));
        if (random(40) === 0) friends = new Map([[`u${random(60)}`, `friend ${step}`]]);

        const before = [rows, unread, keys] as const;
        rows = selectRows(conversations, overrides, friends);
        expect(rows).toEqual(plainRows(conversations, overrides, friends));
        unread = selectUnread(rows);
        expect(unread).toEqual(
          rows.filter(({ conversation }) => matchesChatListFilter("unread", conversation)),
        );
        const framed = selectFramed(rows);
        keys = selectKeys(framed);
        expect(keys).toEqual(framed.map(keyOf));
        for (const [index, after] of [rows, unread, keys].entries()) {
          checkChange(before[index] ?? [], after);
        }
        const positions = selectPositions(framed);
        for (let lookup = random(4); lookup > 0; lookup -= 1) {
          const position = random(keys.length);
          expect(positions.get(keys[position] as string)).toBe(position);
        }
        expect(selectPeer(conversations)).toBe(
          conversations.find(({ recipient }) => recipient.kind === "user" && recipient.id === "u3"),
        );
      }
    },
  );
});

function changedList(list: Conversations, random: Random): Conversations {
  const kind = random(8);
  const position = random(list.length + 1);
  if (kind === 0) return list.filter((_, index) => index !== position);
  if (kind === 1) return [...list].reverse();
  if (kind <= 3 && list.length > 0) {
    const next = [...list];
    for (let count = 2 + random(3); count > 0; count -= 1) next.push(conversation(next, random));
    rememberAppendedConversations(list, next);
    return next;
  }
  const next = [...list];
  const id = list[position]?.id;
  next[position] = { ...conversation(list, random), ...(id && { id }) };
  if (list[position]) next[position] = { ...next[position], recipient: list[position].recipient };
  rememberSingleConversation(list, next, position);
  return next;
}

let created = 0;
function conversation(list: Conversations, random: Random): ConversationSummary {
  created += 1;
  const last = list.at(-1)?.latestMessage?.sentAtMs ?? 500;
  const sentAtMs = random(3) === 0 ? random(600) : Math.max(0, last - random(3));
  return {
    id: `c${created}`,
    title: "",
    unreadCount: random(2),
    recipient: { kind: random(3) === 0 ? "group" : "user", id: `u${random(60)}` },
    ...(random(6) > 0 && { latestMessage: text({ sentAtMs }) }),
    isPinned: random(12) === 0,
    historyCleared: random(8) === 0,
  };
}

function someLatest(random: Random): LatestMessageOverrides {
  const ids = Array.from({ length: 1 + random(4) }, () => `c${Math.max(1, created - random(30))}`);
  return new Map(ids.map((id) => [id, text({ sentAtMs: random(700) })]));
}

function plainRows(
  conversations: Conversations,
  overrides: LatestMessageOverrides,
  friends: ReadonlyMap<string, string>,
): Row[] {
  const rows = conversations.flatMap((item) => {
    const [own, override] = [item.latestMessage, overrides.get(item.id)];
    const latest = override && override.sentAtMs >= (own?.sentAtMs ?? 0) ? override : own;
    const friend = item.recipient.kind === "user" ? friends.get(item.recipient.id) : undefined;
    return rowOf(item, latest, friend) ?? [];
  });
  const pinned = (row: Row) => (row.conversation.isPinned ? 1 : 0);
  return rows.sort((a, b) => pinned(b) - pinned(a) || b.sentAtMs - a.sentAtMs);
}

/** A record must lead from the earlier list to the later one. */
function checkChange(before: readonly unknown[], after: readonly unknown[]): void {
  const change = before === after ? undefined : chatRowChanges.get(before, after);
  if (!change) return;
  const applied = [...before];
  if (change.count === undefined) moveRow(applied, change, after[change.to ?? -1]);
  else applied.splice(change.to, 0, ...after.slice(change.to, change.to + change.count));
  expect(applied).toEqual(after);
}

it("fails again while a row cannot be made, and is whole once it can", () => {
  let refused = "b";
  const select = selectConversationRows(({ id }) => {
    if (id === refused) throw new Error("refused");
    return id;
  });
  const chats = ["a", "b", "c"].map((id) => ({
    id,
    title: "",
    unreadCount: 0,
    recipient: { kind: "user" as const, id },
  }));
  expect(() => select(chats)).toThrow("refused");
  expect(() => select(chats)).toThrow("refused");
  refused = "";
  expect(select(chats)).toEqual(["a", "b", "c"]);
});

it("adds a favourite at the end, and keeps the rest of their folder", () => {
  const [ann, bob] = [
    { kind: "user" as const, id: "ann" },
    { kind: "user" as const, id: "bob" },
  ];
  const folder = { id: ATTENTION_FOLDER_ID, name: "mine", targets: [ann, bob] };
  const organization = { revision: 1, folders: [folder], notes: [] };
  expect(attentionChange(organization, ann, true).folder).toEqual({
    ...folder,
    targets: [bob, ann],
  });
  expect(attentionChange(organization, ann, false).folder.targets).toEqual([bob]);
  expect(attentionChange({ ...organization, folders: [] }, ann, true).folder).toEqual({
    id: ATTENTION_FOLDER_ID,
    name: "★ 特别关注",
    targets: [ann],
  });
  const favourites = createChatOrganizationLookup(organization);
  const chat = { id: "c", title: "", unreadCount: 0, recipient: ann };
  expect(matchesChatListFilter("attention", chat, favourites)).toBe(true);
  expect(matchesChatListFilter("attention", chat)).toBe(false);
  expect(matchesChatListFilter("folders", chat, favourites)).toBe(false);
});
