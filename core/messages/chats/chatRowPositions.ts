import { chatRowChanges } from "./chatRowChanges";
import { selectChatRowKeys } from "./chatRowKeys";

export interface ChatRowPositions {
  get(key: string): number | undefined;
  has(key: string): boolean;
}

type Keys = readonly string[];

/** Finds rows by their key in successive lists. */
export function selectChatRowPositions<Row>(
  keyOf: (row: Row) => string,
): (rows: readonly Row[]) => ChatRowPositions {
  const keysOf = selectChatRowKeys(keyOf);
  const index = new PositionIndex();
  return (rows) => index.follow(keysOf(rows));
}

/** One map for the newest keys. A move leaves the positions between its ends to be put right when asked. */
class PositionIndex {
  #keys: Keys = [];
  #positions = new Map<string, number>();
  #current: ChatRowPositions | undefined;

  follow(keys: Keys): ChatRowPositions {
    if (this.#current && keys === this.#keys) return this.#current;
    const previous = this.#keys;
    this.#keys = keys;
    if (!this.#applyChange(previous, keys)) this.#positions = positionsOf(keys);
    this.#current = this.#view(keys);
    return this.#current;
  }

  #applyChange(previous: Keys, keys: Keys): boolean {
    const change = chatRowChanges.get(previous, keys);
    const positions = this.#positions;
    if (!change || positions.size !== previous.length) return false;
    const { from, to, count = 1 } = change;
    const removed = from === undefined ? undefined : previous[from];
    if (removed !== undefined && (to === undefined || keys[to] !== removed)) {
      positions.delete(removed);
    }
    if (to !== undefined) {
      keys.slice(to, to + count).forEach((key, offset) => {
        positions.set(key, to + offset);
      });
    }
    return positions.size === keys.length;
  }

  #view(keys: Keys): ChatRowPositions {
    let own: ReadonlyMap<string, number> | undefined;
    const outdated = () => {
      own ??= positionsOf(keys);
      return own;
    };
    return {
      get: (key) => (keys === this.#keys ? this.#find(key) : outdated().get(key)),
      has: (key) => (keys === this.#keys ? this.#positions : outdated()).has(key),
    };
  }

  #find(key: string): number | undefined {
    const stored = this.#positions.get(key);
    if (stored === undefined || this.#keys[stored] === key) return stored;
    const near = [stored + 1, stored - 1].find((position) => this.#keys[position] === key);
    if (near === undefined) this.#positions = positionsOf(this.#keys);
    else this.#positions.set(key, near);
    return this.#positions.get(key);
  }
}

function positionsOf(keys: Keys): Map<string, number> {
  return new Map(keys.map((key, position) => [key, position]));
}
