import type { ChatOrganizationFolder } from "../organizationRecords";
import { sameRecipient } from "../recipient";
import type { ChatOrganizationLookup } from "./ChatOrganizationLookup";
import type { ConversationSummary } from "./ConversationSummary";
import { organizationTargetKey } from "./chatOrganization";
import {
  type ConversationChange,
  conversationChange,
  conversationPageAppended,
} from "./conversationChanges";

type Folders = readonly ChatOrganizationFolder[];
type Conversations = readonly ConversationSummary[];
type FolderLookup = Pick<
  ChatOrganizationLookup,
  "checkedTargetKey" | "folderHasKey" | "folderTargetKeys"
>;
/** Without a value the total of a folder is unknown: not all of its chats are loaded. */
export type FolderTotals = ReadonlyMap<string, number | undefined>;

export interface FolderIndex {
  /** Of two chats with the same recipient the later one counts. */
  readonly byTarget: Map<string, ConversationSummary>;
  readonly totals: FolderTotals;
}

export function indexFolders(
  folders: Folders,
  conversations: Conversations,
  lookup?: FolderLookup | undefined,
): FolderIndex {
  const byTarget = new Map<string, ConversationSummary>();
  if (folders.length === 0) return { byTarget, totals: new Map() };
  for (const conversation of conversations) {
    byTarget.set(keyOf(conversation, lookup), conversation);
  }
  const totals = folders.map(
    (folder) => [folder.id, countFolder(folder, byTarget, lookup)] as const,
  );
  return { byTarget, totals: new Map(totals) };
}

export function folderUnreadCounts(
  folders: Folders,
  conversations: Conversations,
  lookup?: FolderLookup | undefined,
): FolderTotals {
  return indexFolders(folders, conversations, lookup).totals;
}

function keyOf({ recipient }: ConversationSummary, lookup: FolderLookup | undefined): string {
  return lookup ? lookup.checkedTargetKey(recipient) : organizationTargetKey(recipient);
}

function countFolder(
  folder: ChatOrganizationFolder,
  byTarget: ReadonlyMap<string, ConversationSummary>,
  lookup: FolderLookup | undefined,
): number | undefined {
  const keys =
    lookup?.folderTargetKeys(folder) ?? new Set(folder.targets.map(organizationTargetKey));
  let total = 0;
  for (const key of keys) {
    const conversation = byTarget.get(key);
    if (!conversation) return undefined;
    total += conversation.unreadCount;
  }
  return total;
}

/**
 * The unread messages of every folder. One changed chat costs constant work for each folder, and the map
 * stays the same while no total changes.
 */
export function selectFolderUnreadCounts(): (
  folders: Folders,
  conversations: Conversations,
  lookup?: FolderLookup | undefined,
) => FolderTotals {
  let { byTarget, totals } = indexFolders([], []);
  let lastFolders: Folders | undefined;
  let lastLookup: FolderLookup | undefined;
  let last: Conversations | undefined;

  const put = (folder: ChatOrganizationFolder, total: number | undefined, into: FolderTotals) => {
    if (into.get(folder.id) === total) return into;
    const next = into === totals ? new Map(totals) : (into as Map<string, number | undefined>);
    return next.set(folder.id, total);
  };

  const followPage = (folders: Folders, added: Conversations, lookup: FolderLookup) => {
    const touched = new Set<ChatOrganizationFolder>();
    for (const conversation of added) {
      const key = lookup.checkedTargetKey(conversation.recipient);
      const held = byTarget.get(key);
      byTarget.set(key, conversation);
      if (held?.unreadCount === conversation.unreadCount) continue;
      for (const folder of folders) {
        if (lookup.folderHasKey(folder, key) !== false) touched.add(folder);
      }
    }
    let next = totals;
    for (const folder of touched) next = put(folder, countFolder(folder, byTarget, lookup), next);
    totals = next;
  };

  const followChange = (
    folders: Folders,
    { previous, current }: ConversationChange,
    lookup: FolderLookup,
  ) => {
    const key = lookup.checkedTargetKey(current.recipient);
    const held = byTarget.get(key);
    // Another chat with this recipient stands later in the list and counts in its place.
    if (previous && held !== previous) return;
    byTarget.set(key, current);
    if (held?.unreadCount === current.unreadCount) return;
    let next = totals;
    for (const folder of folders) {
      const isMember = lookup.folderHasKey(folder, key);
      if (isMember === false) continue;
      const total = totals.get(folder.id);
      // Another member is missing still.
      if (isMember && held && total === undefined) continue;
      const isCountable = isMember && held && Number.isSafeInteger(total);
      next = put(
        folder,
        isCountable
          ? (total ?? 0) - held.unreadCount + current.unreadCount
          : countFolder(folder, byTarget, lookup),
        next,
      );
    }
    totals = next;
  };

  /** False when the lists are not one step apart, and all has to be counted again. */
  const follow = (folders: Folders, conversations: Conversations, lookup?: FolderLookup) => {
    if (!last || !lookup || folders !== lastFolders || lookup !== lastLookup) return false;
    if (conversationPageAppended(last, conversations)) {
      followPage(folders, conversations.slice(last.length), lookup);
      return true;
    }
    const change = conversationChange(last, conversations);
    if (!change) return false;
    const { previous, current } = change;
    if (previous && !sameRecipient(previous.recipient, current.recipient)) return false;
    followChange(folders, change, lookup);
    return true;
  };

  return (folders, conversations, lookup) => {
    const isSame = folders === lastFolders && lookup === lastLookup;
    if (isSame && (conversations === last || folders.length === 0)) return totals;
    if (!follow(folders, conversations, lookup)) {
      ({ byTarget, totals } = indexFolders(folders, conversations, lookup));
    }
    lastFolders = folders;
    lastLookup = lookup;
    last = folders.length > 0 ? conversations : undefined;
    return totals;
  };
}
