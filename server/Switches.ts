/** What a test wants the server to do to one kind of request instead of the ordinary. */
export interface Switch {
  /** A route such as "POST /v1/auth/login", a path of the messaging service, or a library call. */
  on: string | RegExp;
  /** How many requests are hit; every one when absent. */
  times?: number;
  delayMs?: number;
  /** Answers with this HTTP status and changes nothing. */
  status?: number;
  /** With a status the home server's error code, else the number that the messaging service gives. */
  code?: string | number;
  message?: string;
  /** Applies the change, but the answer never arrives. */
  loseAnswer?: boolean;
  /** Sends the client elsewhere. */
  redirect?: string;
  /** Answers with this text in place of the record. */
  body?: string;
}

/** The change was made, but nobody is to hear of it. */
export class LostAnswer extends Error {}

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

  /** Answers an HTTP request, or does what a switch for it wants instead. */
  async around(name: string, run: () => Promise<Response>): Promise<Response> {
    const change = this.take(name);
    if (!change) return run();
    if (change.delayMs) await new Promise((resolve) => setTimeout(resolve, change.delayMs));
    if (change.redirect) return Response.redirect(change.redirect, 302);
    if (change.status) {
      const body = { code: String(change.code ?? "NOT_FOUND"), message: change.message ?? "" };
      return Response.json(body, { status: change.status });
    }
    if (change.code !== undefined) {
      return Response.json({ errCode: Number(change.code), errMsg: change.message ?? "" });
    }
    const answer = await run();
    if (change.loseAnswer) throw new LostAnswer();
    return change.body === undefined ? answer : new Response(change.body);
  }
}
