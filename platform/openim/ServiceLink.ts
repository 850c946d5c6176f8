import {
  OPENIM_CHANGES,
  OpenIMApiError,
  type OpenImConnection,
  OpenImErrorCode,
  type OpenImEvent,
  type OpenImRemoteCallName,
  type OpenImServerFrame,
  type OpenImTransport,
} from "../../core/index";

/** Below the 12 s after which the app would give up its whole session. */
const READ_TIMEOUT_MS = 8000;
const LOGIN_TIMEOUT_MS = 8000;
const FIRST_RETRY_MS = 250;
const LAST_RETRY_MS = 5000;
const PING_INTERVAL_MS = 20_000;

export interface Credentials {
  userID: string;
  token: string;
}

interface PendingCall {
  frame: { type: "call"; id: string } & Record<"name", OpenImRemoteCallName> & {
      argument: unknown;
      operationID: string;
    };
  resolve(value: unknown): void;
  reject(error: OpenIMApiError): void;
  timer: ReturnType<typeof setTimeout> | undefined;
}

interface LinkOptions {
  transport: OpenImTransport;
  newId(): string;
  onEvent(event: OpenImEvent): void;
  /** The service's position up to which this device has been told everything. */
  onPosition(position: number): void;
}

/**
 * The connection to the service and the calls that wait for it. A lost connection is made again;
 * calls that change something then go out once more under their old ids.
 */
export class ServiceLink {
  readonly #options: LinkOptions;
  readonly #pending = new Map<string, PendingCall>();
  #address = "";
  #credentials: Credentials | undefined;
  #position: number | undefined;
  /** Messages that a sync has brought which is not complete yet. */
  readonly #inSync = new Set<string>();
  #connection: OpenImConnection | undefined;
  #isAccepted = false;
  #hasAnswered = true;
  #isListened = true;
  #retryMs = FIRST_RETRY_MS;
  #retry: ReturnType<typeof setTimeout> | undefined;
  #ping: ReturnType<typeof setInterval> | undefined;
  #login: { resolve(): void; reject(error: Error): void } | undefined;

  constructor(options: LinkOptions) {
    this.#options = options;
  }

  get isOpen(): boolean {
    return this.#credentials !== undefined;
  }

  /** Resolves when the service has accepted the token. */
  open(address: string, credentials: Credentials, position: number | undefined): Promise<void> {
    this.#address = address;
    this.#credentials = credentials;
    this.#position = position;
    this.#retryMs = FIRST_RETRY_MS;
    const accepted = new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => this.#refuse("Service can't be reached"), LOGIN_TIMEOUT_MS);
      const settle = () => {
        clearTimeout(timer);
        this.#login = undefined;
      };
      this.#login = {
        resolve: () => {
          settle();
          resolve();
        },
        reject: (error) => {
          settle();
          reject(error);
        },
      };
    });
    this.#connect();
    return accepted;
  }

  /** Calls still open end with an unknown outcome. */
  close(): void {
    this.#credentials = undefined;
    this.#disconnect();
    clearTimeout(this.#retry);
    this.#login?.reject(this.#error(OpenImErrorCode.NetworkError, "Logged out"));
    this.#abandonCalls();
  }

  /**
   * Without a listener the session is about to end, and whoever ends it waits for the open calls:
   * those that wait for a lost connection are given up then.
   */
  setListened(isListened: boolean): void {
    this.#isListened = isListened;
    if (!isListened && !this.#isAccepted) this.#abandonCalls();
  }

  #abandonCalls(): void {
    for (const call of [...this.#pending.values()]) {
      this.#settle(call);
      call.reject(this.#error(OpenImErrorCode.NetworkError, "Logged out", call.frame.operationID));
    }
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
      return Promise.reject(this.#error(OpenImErrorCode.NotLoggedIn, "Not logged in", operationID));
    }
    const id = this.#options.newId();
    return new Promise((resolve, reject) => {
      const call: PendingCall = {
        frame: { type: "call", id, name, argument, operationID },
        resolve,
        reject,
        timer: undefined,
      };
      if (!OPENIM_CHANGES.has(name)) {
        call.timer = setTimeout(() => {
          this.#settle(call);
          reject(this.#error(OpenImErrorCode.ReadTimeout, "Read timed out", operationID));
        }, READ_TIMEOUT_MS);
      }
      this.#pending.set(id, call);
      if (this.#isAccepted) this.#connection?.send(call.frame);
    });
  }

  #connect(): void {
    const credentials = this.#credentials;
    if (!credentials) return;
    this.#emit("OnConnecting");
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
        if (!isCurrent()) return;
        this.#disconnect();
        this.#emit("OnConnectFailed");
        if (!this.#isListened) this.#abandonCalls();
        this.#connectLater();
      },
    });
    this.#connection = connection;
  }

  #disconnect(): void {
    const connection = this.#connection;
    this.#connection = undefined;
    this.#isAccepted = false;
    clearInterval(this.#ping);
    connection?.close();
  }

  #connectLater(): void {
    if (!this.#credentials) return;
    this.#retry = setTimeout(() => this.#connect(), this.#retryMs);
    this.#retryMs = Math.min(this.#retryMs * 2, LAST_RETRY_MS);
  }

  #receive(frame: OpenImServerFrame): void {
    this.#hasAnswered = true;
    switch (frame.type) {
      case "accepted":
        this.#accepted();
        return;
      case "refused":
        this.#refused(frame.reason);
        return;
      case "events":
        for (const event of frame.events) this.#options.onEvent(this.#withoutRepeats(event));
        if (frame.position === undefined) return;
        this.#position = frame.position;
        this.#inSync.clear();
        this.#options.onPosition(frame.position);
        return;
      case "result":
      case "failure":
        this.#answered(frame);
        return;
      case "pong":
        return;
    }
  }

  /** A sync that broke off brings its messages again; those that have arrived are left out. */
  #withoutRepeats(event: OpenImEvent): OpenImEvent {
    if (event.name !== "OnRecvOfflineNewMessages") return event;
    const payload = event.payload.filter(({ clientMsgID }) => !this.#inSync.has(clientMsgID));
    for (const { clientMsgID } of payload) this.#inSync.add(clientMsgID);
    return { name: event.name, payload };
  }

  #accepted(): void {
    this.#isAccepted = true;
    this.#retryMs = FIRST_RETRY_MS;
    this.#ping = setInterval(() => this.#checkAlive(), PING_INTERVAL_MS);
    this.#login?.resolve();
    for (const { frame } of this.#pending.values()) this.#connection?.send(frame);
  }

  #refused(reason: "expired" | "invalid" | "kicked"): void {
    this.#credentials = undefined;
    this.#disconnect();
    const login = this.#login;
    if (login) {
      login.reject(this.#error(OpenImErrorCode.TokenInvalid, "Token is not valid"));
      return;
    }
    const names = {
      expired: "OnUserTokenExpired",
      invalid: "OnUserTokenInvalid",
      kicked: "OnKickedOffline",
    } as const;
    this.#emit(names[reason]);
    this.#abandonCalls();
  }

  #refuse(message: string): void {
    const login = this.#login;
    this.#credentials = undefined;
    this.#disconnect();
    clearTimeout(this.#retry);
    login?.reject(this.#error(OpenImErrorCode.ReadTimeout, message));
  }

  #answered(frame: OpenImServerFrame & { type: "result" | "failure" }): void {
    const call = this.#pending.get(frame.id);
    if (!call) return;
    this.#settle(call);
    if (frame.type === "result") call.resolve(frame.value);
    else call.reject(this.#error(frame.code, frame.message, call.frame.operationID));
  }

  /** A socket can stay open long after the network is gone. */
  #checkAlive(): void {
    if (!this.#hasAnswered) {
      this.renew();
      return;
    }
    this.#hasAnswered = false;
    this.#connection?.send({ type: "ping" });
  }

  #settle(call: PendingCall): void {
    clearTimeout(call.timer);
    this.#pending.delete(call.frame.id);
  }

  #emit(name: "OnConnecting" | "OnConnectFailed" | TokenEvent): void {
    this.#options.onEvent({ name, payload: undefined });
  }

  #error(code: number, message: string, operationID = ""): OpenIMApiError {
    return new OpenIMApiError(code, message, operationID);
  }
}

type TokenEvent = "OnUserTokenExpired" | "OnUserTokenInvalid" | "OnKickedOffline";
