import type { OpenImClientFrame } from "../../core/openim/library/wire";
import { ConnectionRest } from "./ConnectionRest";

const INTERVAL_MS = 20_000;
/** How long a connection that is looked at has for a sign of life. */
const ANSWER_MS = 2000;
/** The radio of a phone that slept takes a while itself. An alarm keeps the phone awake for a second longer. */
const RESTING_ANSWER_MS = 4000;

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
  /** The time for an answer was slept through, and none has been read since. */
  #isAskedAgain = false;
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

  /** For a new connection, which says at once whether it rests. One that is made out of sight does. */
  begin(): void {
    if (this.#rest.isInBackground) this.look();
    else {
      this.#repeat();
      this.#ping();
    }
  }

  #repeat(): void {
    clearInterval(this.#pings);
    // On a phone that sleeps this stands still: one that is in use for something else finds a dead line soon.
    this.#pings = setInterval(() => {
      if (!this.#hasAnswered) return this.look();
      this.#hasAnswered = false;
      this.#ping();
    }, INTERVAL_MS);
  }

  /** Asks at once. */
  look(): void {
    this.#rest.decide();
    this.#repeat();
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

  /** The device's network has gone or changed, and took the connection along. */
  excuse(): void {
    this.#rest.excuse();
  }

  /** `isLost`: nobody here has closed it. */
  end(isLost: boolean): void {
    this.#rest.end(isLost);
    clearInterval(this.#pings);
    this.#stopWaiting();
  }

  #awaitAnswer(): void {
    clearTimeout(this.#silence);
    const answerMs = this.#rest.isOn ? RESTING_ANSWER_MS : ANSWER_MS;
    const askedAt = this.#options.now();
    this.#silence = setTimeout(() => {
      // A phone that slept meanwhile may have the answer, and comes to read it after this. It asks once more.
      const hasSlept = this.#options.now() - askedAt > 2 * answerMs;
      if (!hasSlept || this.#isAskedAgain) return this.#die();
      this.#isAskedAgain = true;
      this.look();
    }, answerMs);
  }

  #stopWaiting(): void {
    clearTimeout(this.#silence);
    this.#silence = undefined;
    this.#isAskedAgain = false;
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
