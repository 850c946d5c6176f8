import type {
  OpenImEvent,
  OpenImEventName,
  OpenImEventPayloads,
} from "../core/openim/library/events";
import type { OpenImConversation } from "../core/openim/library/records";
import type { OpenImServerFrame } from "../core/openim/library/wire";

/** One signed-in connection of the messaging library. */
export interface ServiceConnection {
  readonly userID: string;
  readonly sessionID: string;
  /** It has heard of all that it missed; until then it is told nothing else. */
  isSynced: boolean;
  /** Its phone lies in a pocket. Undefined until it has said whether it does. */
  rests?: boolean;
  send(frame: OpenImServerFrame): void;
  close(): void;
}

interface Waiting {
  events: { event: OpenImEvent; except: ServiceConnection | undefined }[];
  /** Conversations whose row has changed; true for those that are new. */
  rows: Map<string, boolean>;
}

type EndReason = "kicked" | "expired";

/** Of one account: far more than a person has devices and windows. Each of them takes time with every message. */
const MAX_CONNECTIONS = 100;

/** Who is connected, and what they are to be told once the change in hand is saved. */
export class Connections {
  readonly #byUser = new Map<string, Set<ServiceConnection>>();
  #waiting = new Map<string, Waiting>();
  /** Those that end with the change, and why. */
  #ending = new Map<ServiceConnection, EndReason>();
  readonly #rowOf: (userID: string, conversationID: string) => OpenImConversation | undefined;

  constructor(rowOf: (userID: string, conversationID: string) => OpenImConversation | undefined) {
    this.#rowOf = rowOf;
  }

  add(connection: ServiceConnection): void {
    const connections = this.#byUser.get(connection.userID) ?? new Set();
    this.#byUser.set(connection.userID, connections.add(connection));
    const [oldest] = connections;
    if (!oldest || connections.size <= MAX_CONNECTIONS) return;
    // At once: the client may take its time to close it.
    this.remove(oldest);
    oldest.close();
  }

  remove(connection: ServiceConnection): void {
    const connections = this.#byUser.get(connection.userID);
    if (connections?.delete(connection) && connections.size === 0) {
      this.#byUser.delete(connection.userID);
    }
  }

  of(userID: string): readonly ServiceConnection[] {
    return [...(this.#byUser.get(userID) ?? [])];
  }

  /** Cuts an account's connections as a bad network would. */
  cut(userID: string): void {
    for (const connection of this.of(userID)) connection.close();
  }

  isOnline(userID: string): boolean {
    return this.#byUser.has(userID);
  }

  /** Some device of theirs is in use. */
  isInUse(userID: string): boolean {
    return this.of(userID).some(({ rests }) => !rests);
  }

  all(): ServiceConnection[] {
    return [...this.#byUser.values()].flatMap((connections) => [...connections]);
  }

  /** The payload is made only for those who are there to read it. */
  tell<Name extends OpenImEventName>(
    userIDs: Iterable<string>,
    name: Name,
    payload: OpenImEventPayloads[Name] | ((userID: string) => OpenImEventPayloads[Name]),
    except?: ServiceConnection,
  ): void {
    for (const userID of userIDs) {
      if (this.of(userID).every((connection) => connection === except)) continue;
      const value = typeof payload === "function" ? payload(userID) : payload;
      const event = { name, payload: value } as OpenImEvent;
      this.#waitingFor(userID).events.push({ event, except });
    }
  }

  /** The row follows after all other events of the change, once, as it is then. */
  tellRow(userID: string, conversationID: string, isNew = false): void {
    if (!this.isOnline(userID)) return;
    const { rows } = this.#waitingFor(userID);
    rows.set(conversationID, isNew || rows.get(conversationID) === true);
  }

  /** The session behind them has ended. */
  end(userID: string, sessionID: string, reason: EndReason): void {
    for (const connection of this.of(userID)) {
      if (connection.sessionID === sessionID) this.#ending.set(connection, reason);
    }
  }

  /** What was to be told is not so. */
  forget(): void {
    this.#waiting = new Map();
    this.#ending = new Map();
  }

  /** What is to be told now, ready for when the change is saved. */
  take(position: number): (() => void) | undefined {
    if (this.#waiting.size === 0 && this.#ending.size === 0) return undefined;
    const waiting = this.#waiting;
    const ending = this.#ending;
    this.forget();
    return () => {
      for (const [connection, reason] of ending) {
        connection.send({ type: "refused", reason });
        connection.close();
      }
      this.#deliver(waiting, position);
    };
  }

  #deliver(waiting: Map<string, Waiting>, position: number): void {
    for (const [userID, { events, rows }] of waiting) {
      const rowEvents = this.#rowEvents(userID, rows);
      const frameOf = (own: typeof events): OpenImServerFrame => ({
        type: "events",
        events: [...own.map(({ event }) => event), ...rowEvents],
        position,
      });
      // Nearly all get the same one, which takes up memory once.
      const common = frameOf(events);
      for (const connection of this.of(userID)) {
        if (!connection.isSynced) continue;
        const own = events.filter(({ except }) => except !== connection);
        connection.send(own.length === events.length ? common : frameOf(own));
      }
    }
  }

  #rowEvents(userID: string, rows: Map<string, boolean>): OpenImEvent[] {
    const added: OpenImConversation[] = [];
    const changed: OpenImConversation[] = [];
    for (const [conversationID, isNew] of rows) {
      const row = this.#rowOf(userID, conversationID);
      if (row) (isNew ? added : changed).push(row);
    }
    const events: OpenImEvent[] = [];
    if (added.length > 0) events.push({ name: "OnNewConversation", payload: added });
    if (changed.length > 0) events.push({ name: "OnConversationChanged", payload: changed });
    return events;
  }

  #waitingFor(userID: string): Waiting {
    let waiting = this.#waiting.get(userID);
    if (!waiting) {
      waiting = { events: [], rows: new Map() };
      this.#waiting.set(userID, waiting);
    }
    return waiting;
  }
}
