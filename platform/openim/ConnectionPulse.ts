import type { OpenImClientFrame } from "../../core/openim/library/wire";
import { ConnectionRest } from "./ConnectionRest";

const INTERVAL_MS = 20_000;
const RESTING_INTERVAL_MS = 120_000;
/** How long a connection that is looked at has for a sign of life. */
const ANSWER_MS = 2000;

interface PulseOptions {
  now(): number;
  send(ping: OpenImClientFrame): void;
  /** The connection carries nothing any more. */
  onDead(): void;
}

/** Finds out whether the connection lives: a socket can stay open long after the network is gone. */
export class ConnectionPulse {
  readonly #options: PulseOptions;
  readonly #rest: ConnectionRest;
  #hasAnswered = true;
  #pings: ReturnType<typeof setInterval> | undefined;
  #silence: ReturnType<typeof setTimeout> | undefined;

  constructor(options: PulseOptions) {
    this.#options = options;
    this.#rest = new ConnectionRest(options.now);
  }

  /** In the background the connection rests from the next look on. */
  setInBackground(isInBackground: boolean): void {
    this.#rest.setInBackground(isInBackground);
  }

  begin(): void {
    clearInterval(this.#pings);
    const everyMs = this.#rest.isOn ? RESTING_INTERVAL_MS : INTERVAL_MS;
    this.#pings = setInterval(() => {
      if (!this.#hasAnswered) return this.#die();
      this.#hasAnswered = false;
      this.#ping();
    }, everyMs);
  }

  /** Asks at once. */
  look(): void {
    this.#rest.decide();
    this.begin();
    this.#awaitAnswer();
    this.#ping();
  }

  heard(isAnswer: boolean): void {
    this.#hasAnswered = true;
    this.#rest.heard();
    if (isAnswer) this.#stopWaiting();
    // What was on its way before the line went silent proves nothing, but gives the answer more time.
    else if (this.#silence) this.#awaitAnswer();
  }

  /** `isLost`: nobody here has closed it. */
  end(isLost: boolean): void {
    this.#rest.end(isLost);
    clearInterval(this.#pings);
    this.#stopWaiting();
  }

  #awaitAnswer(): void {
    clearTimeout(this.#silence);
    this.#silence = setTimeout(() => this.#die(), ANSWER_MS);
  }

  #stopWaiting(): void {
    clearTimeout(this.#silence);
    this.#silence = undefined;
  }

  #die(): void {
    this.end(true);
    this.#options.onDead();
  }

  /** Also tells the service how often it may wake this device. */
  #ping(): void {
    this.#options.send(this.#rest.isOn ? { type: "ping", rests: true } : { type: "ping" });
  }
}
