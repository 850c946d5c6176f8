import type { ChatOrganizationFolder, ChatOrganizationTarget } from "../organizationRecords";
import { sameRecipient } from "../recipient";
import type { ConversationSummary } from "./ConversationSummary";
import { organizationTargetKey } from "./chatOrganization";
import { conversationChange, conversationPageAppended } from "./conversationChanges";

type Conversations = readonly ConversationSummary[];

/** Titles of folder members, taken from their chats; the map stays the same while no title changes. */
export function selectFolderTitles(
  keyOf: (target: ChatOrganizationTarget) => string = organizationTargetKey,
): (wanted: ReadonlySet<string>, conversations: Conversations) => ReadonlyMap<string, string> {
  const byKey = new Map<string, ConversationSummary>();
  let titles: ReadonlyMap<string, string> = new Map();
  let lastWanted: ReadonlySet<string> | undefined;
  let last: Conversations | undefined;

  /** True when the chat brings a wanted key another title. */
  const visit = (
    wanted: ReadonlySet<string>,
    current: ConversationSummary,
    previous?: ConversationSummary | undefined,
  ) => {
    const key = keyOf(current.recipient);
    // Another chat with this recipient stands later in the list and counts in its place.
    if (previous && byKey.get(key) !== previous) return false;
    byKey.set(key, current);
    return wanted.has(key) && titles.get(key) !== current.title;
  };

  const follow = (wanted: ReadonlySet<string>, conversations: Conversations): boolean => {
    const change = conversationChange(last, conversations);
    const { previous, current } = change ?? {};
    if (current && (!previous || sameRecipient(previous.recipient, current.recipient))) {
      return visit(wanted, current, previous);
    }
    const isAppended = last !== undefined && conversationPageAppended(last, conversations);
    if (!isAppended) byKey.clear();
    const added = isAppended ? conversations.slice(last?.length) : conversations;
    let isChanged = !isAppended;
    for (const conversation of added) {
      if (visit(wanted, conversation)) isChanged = true;
    }
    return isChanged;
  };

  return (wanted, conversations) => {
    const isOther = conversations !== last && follow(wanted, conversations);
    last = conversations;
    if (isOther || wanted !== lastWanted) {
      lastWanted = wanted;
      titles = new Map(
        [...wanted].flatMap((key) => {
          const conversation = byKey.get(key);
          return conversation ? [[key, conversation.title] as const] : [];
        }),
      );
    }
    return titles;
  };
}

/** Whether a draft differs from the saved folder. The order of the chats does not count. */
export function folderHasChanges(
  draft: ChatOrganizationFolder,
  saved: ChatOrganizationFolder | undefined,
): boolean {
  if (!saved || draft.name.trim() !== saved.name || draft.icon !== saved.icon) return true;
  if (draft.targets.length !== saved.targets.length) return true;
  const keys = new Set(saved.targets.map(organizationTargetKey));
  return draft.targets.some((target) => !keys.has(organizationTargetKey(target)));
}
