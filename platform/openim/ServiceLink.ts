import type { OpenImEvent, OpenImEventName } from "../../core/openim/library/events";
import { OpenIMApiError } from "../../core/openim/library/library";
import type { OpenImMessage } from "../../core/openim/library/records";
import { OpenImErrorCode } from "../../core/openim/library/values";
import type {
  OpenImConnection,
  OpenImRemoteCallName,
  OpenImServerFrame,
  OpenImTransport,
} from "../../core/openim/library/wire";
import { isCount } from "../../core/openim/wireChecks";
import { jsonKey } from "../../lib/jsonKey";
import { ConnectionPulse } from "./ConnectionPulse";
import { OpenCalls } from "./OpenCalls";

const LOGIN_TIMEOUT_MS = 8000;
const FIRST_RETRY_MS = 250;
const LAST_RETRY_MS = 5000;
/** How long whoever ends the session waits for the open calls of a connection that may have gone silent. */
const GIVE_UP_MS = 2000;

const REFUSALS = {
  expired: "OnUserTokenExpired",
  invalid: "OnUserTokenInvalid",
  kicked: "OnKickedOffline",
} as const;

interface LinkOptions {
  transport: OpenImTransport;
  newId(): string;
  now(): number;
  /** Events of one change come together. */
  onEvents(events: readonly OpenImEvent[]): void;
  /** The service's time when it sent what has come now. */
  onServiceTime(sentAt: number): void;
}

/**
 * The connection to the service. A lost one is made again; the calls that still wait then go out
 * once more under their old ids.
 */
export class ServiceLink {
  readonly #options: LinkOptions;
  readonly #calls = new OpenCalls();
  readonly #pulse: ConnectionPulse;
  #address = "";
  #credentials: { userID: string; token: string } | undefined;
  /** The service's position up to which this device has been told everything. */
  #position: number | undefined;
  /** Messages that a sync has brought which is not complete yet. */
  readonly #inSync = new Set<string>();
  #connection: OpenImConnection | undefined;
  #isAccepted = false;
  #isListened = true;
  #givingUp: ReturnType<typeof setTimeout> | undefined;
  #retryMs = FIRST_RETRY_MS;
  #retry: ReturnType<typeof setTimeout> | undefined;
  /** Settles the login that waits to be accepted. */
  #login: ((refusal?: OpenIMApiError) => void) | undefined;

  constructor(options: LinkOptions) {
    this.#options = options;
    this.#pulse = new ConnectionPulse({
      now: options.now,
      send: (ping) => this.#connection?.send(ping),
      onDead: () => this.renew(),
    });
  }

  get isOpen(): boolean {
    return this.#credentials !== undefined;
  }

  /** Resolves when the service has accepted the token. */
  open(address: string, credentials: { userID: string; token: string }): Promise<void> {
    this.#address = address;
    this.#credentials = credentials;
    this.#position = undefined;
    this.#inSync.clear();
    this.#retryMs = FIRST_RETRY_MS;
    this.setInBackground(false);
    return new Promise((resolve, reject) => {
      const timer = setTimeout(
        () => this.#end(OpenImErrorCode.ReadTimeout, "Service can't be reached"),
        LOGIN_TIMEOUT_MS,
      );
      this.#login = (refusal) => {
        clearTimeout(timer);
        this.#login = undefined;
        if (refusal) reject(refusal);
        else resolve();
      };
      this.#connect();
    });
  }

  /** Calls still open end with an unknown outcome. */
  close(): void {
    this.#end(OpenImErrorCode.NetworkError, "Logged out");
  }

  /**
   * Without a listener the session is about to end, and whoever ends it waits for the open calls: they are given
   * up at once when the connection is lost, else soon.
   */
  setListened(isListened: boolean): void {
    this.#isListened = isListened;
    clearTimeout(this.#givingUp);
    if (isListened) return;
    if (this.#isAccepted) this.#givingUp = setTimeout(() => this.#calls.abandon(), GIVE_UP_MS);
    else this.#calls.abandon();
  }

  /** In the background the connection rests from the next look on. */
  setInBackground(isInBackground: boolean): void {
    this.#pulse.setInBackground(isInBackground);
  }

  /** Looks at once whether the connection still carries anything. A lost one is made again without a pause. */
  check(): void {
    if (this.#isAccepted) this.#pulse.look();
    else this.renew();
  }

  /** The device's network has gone or changed: open connections stay behind. */
  move(): void {
    this.#pulse.excuse();
    this.renew();
  }

  /** Makes the connection anew, so that its state shows again from the beginning. */
  renew(): void {
    if (!this.#credentials) return;
    clearTimeout(this.#retry);
    this.#retryMs = FIRST_RETRY_MS;
    this.#disconnect();
    this.#connect();
  }

  call(name: OpenImRemoteCallName, argument: unknown, operationID: string): Promise<unknown> {
    if (!this.#credentials) {
      const { NotLoggedIn } = OpenImErrorCode;
      return Promise.reject(new OpenIMApiError(NotLoggedIn, "Not logged in", operationID));
    }
    const frame = {
      type: "call",
      id: this.#options.newId(),
      name,
      argument,
      operationID,
      position: this.#position,
    } as const;
    const answer = this.#calls.add(frame);
    if (this.#isAccepted) this.#connection?.send(frame);
    return answer;
  }

  /** The call ends with an unknown outcome: what has not gone out yet never will. */
  cancel(operationID: string): void {
    this.#calls.cancel(operationID);
  }

  #connect(): void {
    const credentials = this.#credentials;
    if (!credentials) return;
    this.#tell("OnConnecting");
    // An old connection may still report when a new one is open already.
    const isCurrent = () => this.#connection === connection;
    const connection = this.#options.transport.connect(this.#address, {
      onOpen: () => {
        if (!isCurrent()) return;
        const position = this.#position;
        const at = position === undefined ? undefined : { position };
        connection.send({ type: "login", ...credentials, ...at });
      },
      onFrame: (frame) => {
        if (isCurrent()) this.#receive(frame);
      },
      onClose: () => {
        if (isCurrent()) this.#lost();
      },
    });
    this.#connection = connection;
  }

  #lost(): void {
    this.#disconnect(true);
    this.#tell("OnConnectFailed");
    if (!this.#isListened) this.#calls.abandon();
    if (!this.#credentials) return;
    this.#retry = setTimeout(() => this.#connect(), this.#retryMs);
    this.#retryMs = Math.min(this.#retryMs * 2, LAST_RETRY_MS);
  }

  #disconnect(isLost = false): void {
    const connection = this.#connection;
    this.#connection = undefined;
    this.#isAccepted = false;
    this.#pulse.end(isLost);
    connection?.close();
  }

  #end(code: number, message: string): void {
    this.#credentials = undefined;
    this.#disconnect();
    clearTimeout(this.#retry);
    this.#login?.(new OpenIMApiError(code, message, ""));
    this.#calls.abandon();
  }

  #receive(frame: OpenImServerFrame): void {
    this.#pulse.heard(frame.type === "pong");
    if ("now" in frame && isCount(frame.now)) this.#options.onServiceTime(frame.now);
    switch (frame.type) {
      case "accepted":
        this.#accepted();
        return;
      case "refused": {
        const wasLoggingIn = this.#login !== undefined;
        this.#end(OpenImErrorCode.TokenInvalid, "Token is not valid");
        if (!wasLoggingIn) this.#tell(REFUSALS[frame.reason] ?? "OnConnectRefused");
        return;
      }
      case "events":
        this.#options.onEvents(frame.events.map((event) => this.#withoutRepeats(event)));
        // The service would refuse one that can't be read at every later login.
        if (!isCount(frame.position)) return;
        this.#position = frame.position;
        this.#inSync.clear();
        return;
      case "result":
      case "failure":
        this.#calls.answer(frame);
        return;
    }
  }

  #accepted(): void {
    this.#isAccepted = true;
    this.#retryMs = FIRST_RETRY_MS;
    this.#pulse.begin();
    this.#login?.();
    for (const frame of this.#calls.frames()) this.#connection?.send(frame);
  }

  /** A sync that broke off brings its messages again; those that have arrived are left out. */
  #withoutRepeats(event: OpenImEvent): OpenImEvent {
    // Whoever hears of a list that is none says so; the events beside it are good.
    if (event.name !== "OnRecvOfflineNewMessages" || !Array.isArray(event.payload)) return event;
    const payload = event.payload.filter(
      (message) => !message || !this.#inSync.has(keyOf(message)),
    );
    for (const message of payload) if (message) this.#inSync.add(keyOf(message));
    return { name: event.name, payload };
  }

  #tell(name: PlainEventName): void {
    this.#options.onEvents([{ name, payload: undefined }]);
  }
}

/** Senders choose the ids of their messages: in another chat somebody else's may have the same. */
function keyOf({ clientMsgID, groupID, recvID, sendID }: OpenImMessage): string {
  return jsonKey(clientMsgID, groupID, recvID, sendID);
}

type PlainEventName =
  | Extract<OpenImEventName, "OnConnecting" | "OnConnectFailed" | "OnConnectRefused">
  | (typeof REFUSALS)[keyof typeof REFUSALS];
