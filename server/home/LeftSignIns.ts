import type { Hub } from "../Hub";
import { revokeSession } from "./sessions";

/** A page that is loaded again is back long before. */
const COME_BACK_MS = 60_000;

/**
 * Sign-ins whose page has gone. It could not know whether it is being loaded again: they end when no page comes back
 * to them for a while.
 */
export class LeftSignIns {
  readonly #hub: Hub;
  readonly #ends = new Map<string, ReturnType<typeof setTimeout>>();

  constructor(hub: Hub) {
    this.#hub = hub;
  }

  leave(id: string): void {
    this.comeBack(id);
    this.#ends.set(
      id,
      setTimeout(() => this.#end(id), COME_BACK_MS),
    );
  }

  /**
   * A page restores it, or connects with it: that may be away a moment later, and stays signed in. Any other call may
   * be one of the page that has gone, which was still on its way.
   */
  comeBack(id: string): void {
    clearTimeout(this.#ends.get(id));
    this.#ends.delete(id);
  }

  #end(id: string): void {
    this.#ends.delete(id);
    const hub = this.#hub;
    const session = hub.tables.session.get(id);
    if (!session) return;
    // Another window that shares it may have had nothing to say.
    if (hub.connections.of(session.userID).some(({ sessionID }) => sessionID === id)) return;
    hub.changeIfPossible(() => revokeSession(hub, session));
  }

  /** The server stops: the next one gives them their time anew, since nobody could use them meanwhile. */
  handOver(): void {
    const left = [...this.#ends.keys()];
    for (const id of left) this.comeBack(id);
    // Otherwise they last as those of a browser that was closed as a whole.
    this.#hub.changeIfPossible(() => {
      for (const id of left) this.#mark(id, true);
    });
  }

  takeOver(): void {
    for (const [id, , { isLeft }] of [...this.#hub.tables.session.entries()]) {
      if (!isLeft) continue;
      this.#mark(id, false);
      this.leave(id);
    }
  }

  #mark(id: string, isLeft: boolean): void {
    const row = this.#hub.tables.session.get(id);
    if (!row) return;
    const { isLeft: _, ...session } = row;
    this.#hub.store.put("session", id, "", { ...session, ...(isLeft && { isLeft }) });
  }
}
