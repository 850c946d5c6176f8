import { type ChatMessage, shownTime } from "../chatMessage";
import type { ConversationSummary } from "./ConversationSummary";
import type { ChatRowMove } from "./chatRowChanges";

/** What one chat contributes to the chat list; no row when the chat is hidden. */
export interface Slot<Row, Friend> {
  readonly item: ConversationSummary;
  readonly latest: ChatMessage | undefined;
  readonly friend: Friend | undefined;
  readonly position: number;
  readonly row: Row | undefined;
}
export type VisibleSlot<Row, Friend> = Slot<Row, Friend> & { readonly row: Row };

export function hasRow<Row, Friend>(slot: Slot<Row, Friend>): slot is VisibleSlot<Row, Friend> {
  return slot.row !== undefined;
}

type AnySlot = Slot<unknown, unknown>;

/** Pinned chats first, then the latest message; chats of the same time keep the order of the list. */
export function compareSlots(a: AnySlot, b: AnySlot): number {
  return pinnedRank(a) - pinnedRank(b) || latestTime(b) - latestTime(a) || a.position - b.position;
}

function pinnedRank({ item }: AnySlot): number {
  return item.isPinned ? 0 : 1;
}

function latestTime({ latest }: AnySlot): number {
  return latest ? shownTime(latest) : 0;
}

/** The visible slots in the order of the chat list. */
export class SortedSlots<Row, Friend> {
  #slots: VisibleSlot<Row, Friend>[] = [];

  replace(slots: VisibleSlot<Row, Friend>[]): readonly VisibleSlot<Row, Friend>[] {
    this.#slots = slots.sort(compareSlots);
    return this.#slots;
  }

  /** Adds sorted slots at the end; false when they do not all belong there. */
  append(added: readonly VisibleSlot<Row, Friend>[]): boolean {
    const [last, first] = [this.#slots.at(-1), added[0]];
    if (last && first && compareSlots(last, first) > 0) return false;
    this.#slots.push(...added);
    return true;
  }

  /** Puts the new slot of a chat where it belongs, in place of its old one. */
  move(old: Slot<Row, Friend> | undefined, next: Slot<Row, Friend>): ChatRowMove {
    const from = old && hasRow(old) ? this.#indexOf(old) : undefined;
    if (old && from !== undefined && hasRow(next) && keepsPlace(old, next)) {
      this.#slots[from] = next;
      return { from, to: from };
    }
    if (from !== undefined) this.#slots.splice(from, 1);
    if (!hasRow(next)) return { from };
    const to = this.#indexOf(next);
    this.#slots.splice(to, 0, next);
    return { from, to };
  }

  /** The first index whose slot does not sort before this one. */
  #indexOf(slot: AnySlot): number {
    let low = 0;
    let high = this.#slots.length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (compareSlots(this.#slots[middle] as AnySlot, slot) < 0) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}

function keepsPlace(old: AnySlot, next: AnySlot): boolean {
  return pinnedRank(old) === pinnedRank(next) && latestTime(old) === latestTime(next);
}
