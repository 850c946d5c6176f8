import type { GroupMention } from "../../../core/messages/mentionRecords";
import { matchesGroupMemberQuery } from "../../../core/social/groupMemberPages";
import type { GroupMentionSearchSnapshot } from "../../../core/social/workflows/GroupMentionSearch";

export interface MentionChoicesInput {
  readonly selfId: string;
  /** The person may notify everyone. */
  readonly allowAll: boolean;
  /** What everyone is called in the interface language. */
  readonly allLabel: string;
  readonly query: string;
}

/** What is offered: everyone where that fits, then the members who are called so, but oneself. */
export function mentionChoices(
  { items, loading, error }: GroupMentionSearchSnapshot,
  { selfId, allowAll, allLabel, query }: MentionChoicesInput,
): readonly GroupMention[] {
  if (items.length === 0 && (loading || error !== undefined)) return [];
  const isCalled = (displayName: string) => matchesGroupMemberQuery({ displayName }, query.trim());
  const members = items
    .filter(({ userId, displayName }) => userId !== selfId && isCalled(displayName))
    .map(({ userId, displayName }) => ({ kind: "user", userId, displayName }) as const);
  return allowAll && isCalled(allLabel) ? [{ kind: "all" }, ...members] : members;
}

/** Whom Enter chooses: who is called just so, or else the first with a name that begins so. */
export function chosenByEnter(
  choices: readonly GroupMention[],
  query: string,
  allLabel: string,
): GroupMention | undefined {
  const called = query.trimEnd().toUpperCase();
  // "@" alone and "@all" are sent as they stand.
  if (called === "") return undefined;
  const find = (isMeant: (name: string) => boolean) =>
    choices.find((choice) => choice.kind === "user" && isMeant(choice.displayName.toUpperCase()));
  return (
    choices.find(({ kind }) => kind === "all" && called === allLabel.toUpperCase()) ??
    find((name) => name === called) ??
    find((name) => ` ${name}`.includes(` ${called}`)) ??
    // Some names are written without blanks: 小明 is 王小明.
    (/^\p{Lo}/u.test(called) ? find((name) => name.includes(called)) : undefined)
  );
}
