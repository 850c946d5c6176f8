import type { ChatMessage } from "../chatMessage";
import type { ConversationSummary } from "./ConversationSummary";
import { type ChatRowMove, chatRowChanges, moveRow } from "./chatRowChanges";
import {
  conversationChange,
  conversationIndexes,
  conversationPageAppended,
} from "./conversationChanges";
import {
  changedOverrideIds,
  effectiveLatestMessage,
  type LatestMessageOverrides,
} from "./latestMessageOverrides";
import { compareSlots, hasRow, type Slot, SortedSlots } from "./sortedSlots";

type Conversations = readonly ConversationSummary[];

/** The row of a chat, or undefined to hide the chat. */
export type ConversationRowFunction<Row, Friend> = (
  conversation: ConversationSummary,
  latest: ChatMessage | undefined,
  friend: Friend | undefined,
) => Row | undefined;

export type ConversationRowSelector<Row, Friend> = (
  conversations: Conversations,
  overrides?: LatestMessageOverrides,
  friends?: ReadonlyMap<string, Friend>,
) => readonly Row[];

/** Gives the rows of the chat list: pinned chats first, then the latest. One changed chat moves one row. */
export function selectConversationRows<Row, Friend = unknown>(
  rowOf: ConversationRowFunction<Row, Friend>,
): ConversationRowSelector<Row, Friend> {
  const state = new ConversationRows(rowOf);
  return (conversations, overrides, friends) => state.select({ conversations, overrides, friends });
}

interface Input<Friend> {
  readonly conversations: Conversations;
  readonly overrides?: LatestMessageOverrides | undefined;
  readonly friends?: ReadonlyMap<string, Friend> | undefined;
}

interface SlotChange<Row, Friend> {
  readonly old: Slot<Row, Friend> | undefined;
  readonly next: Slot<Row, Friend>;
}

class ConversationRows<Row, Friend> {
  readonly #rowOf: ConversationRowFunction<Row, Friend>;
  /** By position in the list of conversations. */
  readonly #slots: Slot<Row, Friend>[] = [];
  readonly #sorted = new SortedSlots<Row, Friend>();
  #rows: readonly Row[] = [];
  #last: Input<Friend> | undefined;

  constructor(rowOf: ConversationRowFunction<Row, Friend>) {
    this.#rowOf = rowOf;
  }

  select(input: Input<Friend>): readonly Row[] {
    const last = this.#last;
    // Should the row function fail, the next call starts from nothing instead of half-made rows.
    this.#last = undefined;
    if (!last) this.#clear();
    const rows = this.#follow(last, input);
    this.#last = input;
    return rows;
  }

  #clear(): void {
    this.#slots.length = 0;
    this.#sorted.replace([]);
    if (this.#rows.length > 0) this.#rows = [];
  }

  #follow(last: Input<Friend> | undefined, input: Input<Friend>): readonly Row[] {
    const sameExtras = last?.overrides === input.overrides && last?.friends === input.friends;
    if (last && sameExtras) {
      if (last.conversations === input.conversations) return this.#rows;
      if (conversationPageAppended(last.conversations, input.conversations)) {
        return this.#appendPage(input);
      }
    }
    const positions = last && changedPositions(last, input);
    return positions ? this.#update(input, positions) : this.#updateAll(input, sameExtras);
  }

  #update(input: Input<Friend>, positions: readonly number[]): readonly Row[] {
    const changes = positions.flatMap((position) => this.#renew(input, position) ?? []);
    return this.#applyMoves(changes);
  }

  #updateAll(input: Input<Friend>, sameExtras: boolean): readonly Row[] {
    const { length } = input.conversations;
    const resized = this.#slots.length !== length;
    const changes = input.conversations.flatMap((conversation, position) =>
      sameExtras && this.#slots[position]?.item === conversation
        ? []
        : (this.#renew(input, position) ?? []),
    );
    if (!resized && changes.length <= 1) return this.#applyMoves(changes);
    this.#slots.length = length;
    return this.#sortAll();
  }

  #appendPage(input: Input<Friend>): readonly Row[] {
    const start = this.#slots.length;
    for (let position = start; position < input.conversations.length; position += 1) {
      this.#renew(input, position);
    }
    const added = this.#slots.slice(start).filter(hasRow).sort(compareSlots);
    if (added.length === 0) return this.#rows;
    if (!this.#sorted.append(added)) return this.#sortAll();
    const rows = [...this.#rows, ...added.map((slot) => slot.row)];
    chatRowChanges.set(this.#rows, rows, { to: this.#rows.length, count: added.length });
    this.#rows = rows;
    return rows;
  }

  #sortAll(): readonly Row[] {
    this.#rows = this.#sorted.replace(this.#slots.filter(hasRow)).map((slot) => slot.row);
    return this.#rows;
  }

  #applyMoves(changes: readonly SlotChange<Row, Friend>[]): readonly Row[] {
    if (changes.length === 0) return this.#rows;
    const rows = [...this.#rows];
    let last: ChatRowMove = {};
    for (const { old, next } of changes) {
      last = this.#sorted.move(old, next);
      moveRow(rows, last, next.row);
    }
    if (changes.length === 1) chatRowChanges.set(this.#rows, rows, last);
    this.#rows = rows;
    return rows;
  }

  /** Makes the slot of a position again; undefined when that shows nowhere. */
  #renew(input: Input<Friend>, position: number): SlotChange<Row, Friend> | undefined {
    const item = input.conversations[position];
    if (!item) return undefined;
    const latest = effectiveLatestMessage(item, input.overrides);
    const { kind, id } = item.recipient;
    const friend = kind === "user" ? input.friends?.get(id) : undefined;
    const old = this.#slots[position];
    if (old?.item === item && old.latest === latest && old.friend === friend) return undefined;
    const next = { item, latest, friend, position, row: this.#rowOf(item, latest, friend) };
    this.#slots[position] = next;
    return old?.row === undefined && next.row === undefined ? undefined : { old, next };
  }
}

/** The positions that can have changed; undefined when it is as well to look at the whole list. */
function changedPositions<Friend>(
  last: Input<Friend>,
  { conversations, overrides, friends }: Input<Friend>,
): number[] | undefined {
  const change = conversationChange(last.conversations, conversations);
  if (last.friends !== friends || (!change && last.conversations !== conversations))
    return undefined;
  const positions = new Set(change ? [change.position] : []);
  if (last.overrides === overrides) return [...positions];
  const index = conversationIndexes.get(conversations);
  const ids = last.overrides && overrides && changedOverrideIds(last.overrides, overrides);
  if (!ids || !index) return undefined;
  for (const id of ids) {
    const position = index.get(id);
    if (position !== undefined) positions.add(position);
  }
  return positions.size <= 2 || positions.size * 32 <= conversations.length
    ? [...positions]
    : undefined;
}
