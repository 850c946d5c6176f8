import { describe, expect, it } from "vitest";
import { seededRandom } from "../../../lib/seededRandom";
import type { ChatOrganizationFolder } from "../organizationRecords";
import { createChatOrganizationLookup } from "./ChatOrganizationLookup";
import type { ConversationSummary } from "./ConversationSummary";
import { folderHasChanges, selectFolderTitles } from "./folderTitles";
import { folderUnreadCounts, selectFolderUnreadCounts } from "./folderUnreadCounts";
import { selectMutedConversationKey } from "./mutedConversationKey";
import { rememberAppendedConversations, rememberSingleConversation } from "./snapshotConversations";
import { selectUnmutedUnreadCount, selectUnreadExcludingUsers } from "./unreadCounts";

type Conversations = readonly ConversationSummary[];
type Random = (below: number) => number;

let created = 0;

/** Few recipients, so that some chats share one. */
function someChat(random: Random, earlier?: ConversationSummary): ConversationSummary {
  created += 1;
  return {
    id: earlier?.id ?? `c${created}`,
    title: `t${random(3)}`,
    unreadCount: random(4),
    recipient: earlier?.recipient ?? { kind: random(4) ? "user" : "group", id: `r${random(12)}` },
    notificationsMuted: random(3) === 0,
    historyCleared: random(5) === 0,
  };
}

function changed(list: Conversations, random: Random): Conversations {
  const kind = random(10);
  const position = random(list.length + 1);
  if (kind === 0) return list.filter((_, index) => index !== position);
  if (kind === 1 && list.length > 0) {
    const next = [...list, someChat(random), someChat(random), someChat(random)];
    rememberAppendedConversations(list, next);
    return next;
  }
  const next = [...list];
  next[position] = someChat(random, list[position]);
  rememberSingleConversation(list, next, position);
  return next;
}

function someFolders(random: Random): ChatOrganizationFolder[] {
  return Array.from({ length: 5 }, (_, index) => ({
    id: `00000000-0000-4000-8000-00000000000${index}`,
    name: `f${index}`,
    targets: Array.from({ length: index }, (_unused, offset) => ({
      kind: "user",
      id: `r${(random(3) + offset * 3) % 12}`,
    })),
  }));
}

const plainSum = (list: Conversations, counts: (row: ConversationSummary) => boolean) =>
  list.filter(counts).reduce((sum, row) => sum + row.unreadCount, 0);

describe("counts over random changes of the list", () => {
  it.each(Array.from({ length: 12 }, (_, seed) => seed))("are the plain ones (%i)", (seed) => {
    const random = seededRandom(seed);
    const excluded = new Set(["r1", "r2"]);
    const selectFolders = selectFolderUnreadCounts();
    const selectTitles = selectFolderTitles();
    const selectExcluding = selectUnreadExcludingUsers(excluded);
    const selectUnmuted = selectUnmutedUnreadCount();
    const selectMuted = selectMutedConversationKey();
    const wanted = new Set(["r1", "r5", "r9"].map((id) => JSON.stringify(["user", id])));
    let list: Conversations = [];
    let folders = someFolders(random);
    let lookup = createChatOrganizationLookup({ revision: 0, folders, notes: [] });

    for (let step = 0; step < 120; step += 1) {
      if (random(5) > 0) list = changed(list, random);
      if (random(30) === 0) {
        folders = someFolders(random);
        lookup = createChatOrganizationLookup({ revision: step, folders, notes: [] });
      }
      expect(selectFolders(folders, list, lookup)).toEqual(folderUnreadCounts(folders, list));
      const byKey = new Map(
        list.map((row) => [JSON.stringify([row.recipient.kind, row.recipient.id]), row]),
      );
      expect([...selectTitles(wanted, list)]).toEqual(
        [...wanted].flatMap((key) => (byKey.has(key) ? [[key, byKey.get(key)?.title]] : [])),
      );
      expect(selectExcluding(list)).toBe(
        plainSum(
          list,
          ({ recipient }) => recipient.kind === "group" || !excluded.has(recipient.id),
        ),
      );
      expect(selectUnmuted(list)).toBe(plainSum(list, (row) => !row.notificationsMuted));
      const silent = list.filter((row) => row.notificationsMuted || row.historyCleared);
      expect(selectMuted(list)).toBe(JSON.stringify(silent.map(({ id }) => id).sort()));
    }
  });
});

describe("what has not changed", () => {
  const chat = (id: string, unreadCount: number, title = id): ConversationSummary => ({
    id,
    title,
    unreadCount,
    recipient: { kind: "user", id },
  });
  const folder = (id: string, ...members: string[]): ChatOrganizationFolder => ({
    id,
    name: id,
    targets: members.map((member) => ({ kind: "user", id: member })),
  });
  const replace = (list: Conversations, position: number, row: ConversationSummary) => {
    const next = list.map((old, index) => (index === position ? row : old));
    rememberSingleConversation(list, next, position);
    return next;
  };

  it("stays the same object", () => {
    const folders = [folder("a", "x"), folder("b", "y", "missing"), folder("c")];
    const lookup = createChatOrganizationLookup({ revision: 0, folders, notes: [] });
    const selectFolders = selectFolderUnreadCounts();
    const selectTitles = selectFolderTitles();
    const wanted = new Set(['["user","x"]']);
    const first = [chat("x", 3), chat("y", 1)];
    const totals = selectFolders(folders, first, lookup);
    const titles = selectTitles(wanted, first);
    expect([...totals]).toEqual([
      ["a", 3],
      ["b", undefined],
      ["c", 0],
    ]);

    const second = replace(first, 1, chat("y", 5));
    expect(selectFolders(folders, second, lookup)).toBe(totals);
    const third = replace(second, 0, chat("x", 0));
    expect(selectFolders(folders, third, lookup).get("a")).toBe(0);
    expect(selectTitles(wanted, second)).toBe(titles);
    expect(selectTitles(wanted, third)).toBe(titles);
  });

  it("is no change of a folder", () => {
    const saved = folder("a", "x", "y");
    expect(folderHasChanges({ ...folder("a", "y", "x"), name: " a " }, saved)).toBe(false);
    expect(folderHasChanges(folder("a", "x", "z"), saved)).toBe(true);
    expect(folderHasChanges({ ...saved, icon: "/9j/" }, saved)).toBe(true);
    expect(folderHasChanges(saved, undefined)).toBe(true);
  });
});
