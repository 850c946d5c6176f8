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

  has(key: string): boolean {
    return this.keys.get().has(key);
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
