/** What a test wants the server to do to one kind of request instead of the ordinary. */
export interface Switch {
  /** A route such as "POST /v1/auth/login", a path of the messaging service, or a library call. */
  on: string | RegExp;
  /** How many requests are hit; every one when absent. */
  times?: number;
  delayMs?: number;
  /** Answers a home route with this failure and changes nothing. */
  status?: number;
  /** The home server's error code, or the messaging service's number. */
  code?: string | number;
  message?: string;
  /** Applies the change, but the answer never arrives. */
  loseAnswer?: boolean;
  /** Sends the client elsewhere. */
  redirect?: string;
  /** Answers with this text in place of the record. */
  body?: string;
}

/** Failures that tests provoke. With none set the server behaves as always. */
export class Switches {
  #switches: Switch[] = [];
  /** Another identity than the true one, in every answer. */
  instanceId: string | undefined;
  /** Laid over the capabilities that the server announces. */
  capabilities: Record<string, unknown> = {};
  /** Rows of a pull carry no meta. */
  withoutMeta = false;
  /** Packaged stickers are unknown, so that clients upload them. */
  withoutBuiltinStickers = false;
  /** No new connection of the messaging library gets through. */
  offline = false;

  set(change: Switch): void {
    this.#switches.push({ ...change });
  }

  clear(): void {
    this.#switches = [];
    this.instanceId = undefined;
    this.capabilities = {};
    this.withoutMeta = false;
    this.withoutBuiltinStickers = false;
    this.offline = false;
  }

  take(name: string): Switch | undefined {
    const found = this.#switches.find(({ on }) =>
      typeof on === "string" ? on === name : on.test(name),
    );
    if (found?.times !== undefined) {
      found.times -= 1;
      if (found.times <= 0) this.#switches = this.#switches.filter((item) => item !== found);
    }
    return found;
  }
}
