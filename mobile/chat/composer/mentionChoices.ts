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

/** What is offered: everyone where that fits, then the members who are called so, but oneself. */
export function mentionChoices(
  { items, loading, error }: GroupMentionSearchSnapshot,
  { selfId, allowAll, allLabel, query, language }: MentionChoicesInput,
): readonly GroupMention[] {
  if (items.length === 0 && (loading || error !== undefined)) return [];
  const wanted = query.trim().toLocaleLowerCase(language);
  const offersAll = allowAll && allLabel.toLocaleLowerCase(language).includes(wanted);
  const called = query.trim().toUpperCase();
  const members = items
    .filter(({ userId }) => userId !== selfId)
    .filter(({ displayName }) => displayName.toUpperCase().includes(called))
    .map(({ userId, displayName }) => ({ kind: "user", userId, displayName }) as const);
  return offersAll ? [{ kind: "all" }, ...members] : members;
}

/** Whom Enter chooses: who is called just so, or else the first with a name that begins so. */
export function chosenByEnter(
  choices: readonly GroupMention[],
  query: string,
): GroupMention | undefined {
  const called = query.trimEnd().toUpperCase();
  // "@" alone and "@all" are sent as they stand.
  if (called === "") return undefined;
  const names = choices.map((choice) =>
    choice.kind === "user" ? choice.displayName.toUpperCase() : "",
  );
  if (names.includes(called)) return choices[names.indexOf(called)];
  // Letters without capitals are written without blanks: 小明 is 王小明.
  const begun = /^\p{Lo}/u.test(called) ? called : ` ${called}`;
  return choices[names.findIndex((name) => ` ${name}`.includes(begun))];
}
