import { type Listener, Subscribable } from "../../../lib/subscribable";
import { ChatRowSubscriptions } from "./ChatRowSubscriptions";

export interface ChatViewValue<Value> {
  readonly get: () => Value;
  readonly set: (value: Value) => void;
  readonly subscribe: (listener: Listener) => () => void;
}

/** One value that rows can follow without their list. */
export function createChatViewValue<Value>(initial: Value): ChatViewValue<Value> {
  const value = new Subscribable(initial);
  return {
    get: value.getSnapshot,
    set: (next) => value.publish(next),
    subscribe: value.subscribe,
  };
}

/** The rows that a list shows now. */
export class VisibleKeyStore extends ChatRowSubscriptions {
  readonly keys = createChatViewValue<ReadonlySet<string>>(new Set());
  readonly getSnapshot = this.keys.get;
  readonly subscribeToList = this.keys.subscribe;
  #isCovered = false;

  has(key: string): boolean {
    return !this.#isCovered && this.keys.get().has(key);
  }

  /** Nobody sees the rows of a list that lies behind something else. It still knows which ones it shows. */
  cover(isCovered: boolean): void {
    if (isCovered === this.#isCovered) return;
    this.#isCovered = isCovered;
    for (const key of this.keys.get()) this.notify(key);
  }

  update(keys: readonly string[]): void {
    const before = this.keys.get();
    const after = new Set(keys);
    if (after.size === before.size && keys.every((key) => before.has(key))) return;
    this.keys.set(after);
    for (const key of before) if (!after.has(key)) this.notify(key);
    for (const key of after) if (!before.has(key)) this.notify(key);
  }
}
