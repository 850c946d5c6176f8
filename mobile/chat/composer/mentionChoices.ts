import type { GroupMention } from "../../../core/messages/mentionRecords";
import type { GroupMentionSearchSnapshot } from "../../../core/social/workflows/GroupMentionSearch";

export interface MentionChoicesInput {
  readonly selfId: string;
  /** The person may notify everyone. */
  readonly allowAll: boolean;
  /** What everyone is called in the interface language. */
  readonly allLabel: string;
  readonly query: string;
  readonly language: string;
}

/** What a finished search offers: everyone where that fits, then the found members but oneself. */
export function mentionChoices(
  { items, loading, error }: GroupMentionSearchSnapshot,
  { selfId, allowAll, allLabel, query, language }: MentionChoicesInput,
): readonly GroupMention[] {
  if (items.length === 0 && (loading || error !== undefined)) return [];
  const wanted = query.trim().toLocaleLowerCase(language);
  const offersAll = allowAll && allLabel.toLocaleLowerCase(language).includes(wanted);
  const members = items
    .filter(({ userId }) => userId !== selfId)
    .map(({ userId, displayName }) => ({ kind: "user", userId, displayName }) as const);
  return offersAll ? [{ kind: "all" }, ...members] : members;
}
