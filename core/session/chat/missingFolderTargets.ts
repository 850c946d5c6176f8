import type { ConversationSummary } from "../../messages/chats/ConversationSummary";
import { organizationTargetKey } from "../../messages/chats/chatOrganization";
import {
  conversationChange,
  conversationPageAppended,
} from "../../messages/chats/conversationChanges";
import type { ChatOrganizationTarget } from "../../messages/organizationRecords";
import { sameRecipient } from "../../messages/recipient";

type Targets = readonly ChatOrganizationTarget[];
type Conversations = readonly ConversationSummary[];

interface Answer {
  readonly missing: Targets;
  readonly left: ReadonlySet<string> | undefined;
  /** How many chats were known when it was made; they only become more. */
  readonly known: number;
}

/**
 * Finds the chats of a folder that the list of conversations does not hold yet. Its work follows the
 * changes of the list, and an unchanged answer is the same list.
 */
export function selectMissingFolderTargets(
  keyOf: (target: ChatOrganizationTarget) => string = organizationTargetKey,
): (targets: Targets, rows: Conversations, left?: ReadonlySet<string>) => Targets {
  let known = new Set<string>();
  let list: Conversations | undefined;
  let answers = new WeakMap<Targets, Answer>();

  const follow = (rows: Conversations) => {
    if (rows === list) return;
    const previous = list;
    list = rows;
    if (previous && conversationPageAppended(previous, rows)) {
      for (const row of rows.slice(previous.length)) known.add(keyOf(row.recipient));
      return;
    }
    const change = conversationChange(previous, rows);
    if (change && !change.previous) {
      known.add(keyOf(change.current.recipient));
      return;
    }
    if (change?.previous && sameRecipient(change.previous.recipient, change.current.recipient)) {
      return;
    }
    known = new Set(rows.map((row) => keyOf(row.recipient)));
    answers = new WeakMap();
  };

  return (targets, rows, left) => {
    if (targets.length === 0) return targets;
    follow(rows);
    const memo = answers.get(targets);
    const earlier = memo?.left === left ? memo : undefined;
    if (earlier?.known === known.size) return earlier.missing;
    const source = earlier?.missing ?? targets;
    const remaining = source.filter(
      (target) => !(target.kind === "group" && left?.has(target.id)) && !known.has(keyOf(target)),
    );
    const missing = remaining.length === source.length ? source : remaining;
    answers.set(targets, { missing, left, known: known.size });
    return missing;
  };
}

export function missingFolderTargets(targets: Targets, rows: Conversations): Targets {
  return selectMissingFolderTargets()(targets, rows);
}
