import type {
  OpenImEvent,
  OpenImEventHandler,
  OpenImEventName,
} from "../../core/openim/library/events";

/** The handlers of the library's events. A handler bound twice is held once. */
export class EventHandlers {
  readonly #handlers = new Map<OpenImEventName, Set<OpenImEventHandler<never>>>();

  on<Name extends OpenImEventName>(name: Name, handler: OpenImEventHandler<Name>): void {
    const handlers = this.#handlers.get(name);
    if (handlers) handlers.add(handler);
    else this.#handlers.set(name, new Set([handler]));
  }

  /** Returns whether any handler of any event is left. */
  off<Name extends OpenImEventName>(name: Name, handler: OpenImEventHandler<Name>): boolean {
    const handlers = this.#handlers.get(name);
    if (handlers?.delete(handler) && handlers.size === 0) this.#handlers.delete(name);
    return this.#handlers.size > 0;
  }

  emit({ name, payload }: OpenImEvent): void {
    for (const handler of [...(this.#handlers.get(name) ?? [])]) handler(payload as never);
  }
}
