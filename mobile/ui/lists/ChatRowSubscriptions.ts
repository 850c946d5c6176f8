import { type Listener, Listeners } from "../../../lib/subscribable";

/** Listeners of single rows, so that a change reaches only the rows that it concerns. */
export class ChatRowSubscriptions {
  readonly listeners = new Map<string, Listeners>();

  notify(key: string): void {
    this.listeners.get(key)?.notify();
  }

  subscribe(key: string, listener: Listener): () => void {
    const listeners = this.listeners.get(key) ?? new Listeners();
    this.listeners.set(key, listeners);
    const remove = listeners.subscribe(listener);
    return () => {
      remove();
      if (listeners.size === 0 && this.listeners.get(key) === listeners) this.listeners.delete(key);
    };
  }
}
