import { vi } from "vitest";
import type { OpenImLibrary } from "../../core/openim/library/library";
import type { OpenImConnection, OpenImTransport } from "../../core/openim/library/wire";
import { createOpenImLibrary } from "../../platform/openim/createOpenImLibrary";
import { memoryDeviceStore } from "../../platform/openim/DeviceRecords";
import { directFetch } from "../../server/answer";
import type { Hub } from "../../server/Hub";
import { directTransport } from "../../server/im/service";
import { soon } from "../../server/Turns";

const STEP_MS = 10;
/** A call takes fewer, there and back. */
const TURNS_A_STEP = 8;
const LONGEST_MS = 600_000;
/** What the server is answering: passwords take it real time. */
let answering = 0;

/** Time passes as soon as nothing is left to do in it, the same on every machine: a minute takes some milliseconds. */
export async function inQuickTime<Result>(play: () => Promise<Result>): Promise<Result> {
  vi.useFakeTimers({
    toFake: ["Date", "performance", "setTimeout", "clearTimeout", "setInterval", "clearInterval"],
  });
  let isOver = false;
  const playing = play();
  const end = () => {
    isOver = true;
  };
  playing.then(end, end);
  const limit = Date.now() + LONGEST_MS;
  while (!isOver && Date.now() < limit) {
    for (let turn = 0; turn < TURNS_A_STEP; turn += 1) await new Promise((next) => soon(next));
    if (answering === 0) vi.advanceTimersByTime(STEP_MS);
  }
  vi.useRealTimers();
  if (!isOver) throw new Error("It has no end");
  return playing;
}

export const pass = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** The way of one device to the server. */
export class Line {
  /** In each direction. */
  delayMs = 0;
  #isAway = false;
  /** What waits while the device sleeps. */
  #held: (() => void)[] | undefined;
  readonly #hub: Hub;
  /** Outlives the program. */
  readonly #store = memoryDeviceStore();
  #programs = 0;
  readonly #libraries: OpenImLibrary[] = [];
  readonly #ends = new Set<() => void>();

  constructor(hub: Hub) {
    this.#hub = hub;
  }

  /** The system ends the program: nothing comes from it any more. */
  endProgram(): void {
    this.#programs += 1;
    for (const end of [...this.#ends]) end();
  }

  set isAway(isAway: boolean) {
    if (isAway === this.#isAway) return;
    this.#isAway = isAway;
    if (isAway) for (const end of [...this.#ends]) end();
    // The device notices that its network is back.
    else for (const library of this.#libraries) void library.networkStatusChanged();
  }

  /** A device that sleeps hears of everything at once when it wakes up. */
  set isAsleep(isAsleep: boolean) {
    const held = this.#held ?? [];
    this.#held = isAsleep ? held : undefined;
    if (!isAsleep) for (const arrive of held) arrive();
  }

  readonly fetch: typeof globalThis.fetch = async (input, init) => {
    // Its connection has to be made first.
    for (let way = 1; way <= 3; way += 1) await this.#carried();
    answering += 1;
    const answer = await directFetch(this.#hub)(input, init).finally(() => {
      answering -= 1;
    });
    await this.#carried();
    return answer;
  };

  async #carried(): Promise<void> {
    await new Promise<void>((arrive) => this.#carry(arrive));
    if (this.#isAway) throw new TypeError("Failed to fetch");
  }

  #carry(arrive: () => void): void {
    if (this.#held) this.#held.push(arrive);
    else if (this.delayMs > 0) setTimeout(arrive, this.delayMs);
    else arrive();
  }

  readonly library = (): OpenImLibrary => {
    const program = this.#programs;
    const transport: OpenImTransport = {
      connect: (...way) => (program === this.#programs ? this.#connect(...way) : ENDED),
    };
    const library = createOpenImLibrary({ transport, store: this.#store });
    this.#libraries.push(library);
    return library;
  };

  #connect(...[address, handlers]: Parameters<OpenImTransport["connect"]>): OpenImConnection {
    let isOpen = true;
    const end = () => {
      if (!isOpen) return;
      isOpen = false;
      this.#ends.delete(end);
      connection?.close();
      handlers.onClose();
    };
    const carry = (deliver: () => void) => this.#carry(() => isOpen && deliver());
    const connection = this.#isAway
      ? undefined
      : directTransport(this.#hub).connect(address, {
          onOpen: () => carry(handlers.onOpen),
          onFrame: (frame) => carry(() => handlers.onFrame(frame)),
          onClose: () => carry(end),
        });
    this.#ends.add(end);
    if (!connection) setTimeout(end);
    return { send: (frame) => carry(() => connection?.send(frame)), close: end };
  }
}

const ENDED: OpenImConnection = { send: () => undefined, close: () => undefined };
