const DAY_MS = 86_400_000;
const MIB = 1024 * 1024;

/**
 * What one account may have kept in a day: hundreds of times what people write and send. Records such as groups and
 * reports take up memory too, for as long as there is a server.
 */
const BYTES_A_DAY = { texts: 100 * MIB, files: 5000 * MIB, records: 2 * MIB };
/** Whatever is kept takes about this much besides what it says. */
const ROW_BYTES = 500;

/** Nobody fills the disk alone. */
export class Allowance {
  readonly #now: () => number;
  #began = 0;
  #taken = new Map<string, number>();

  constructor(now: () => number) {
    this.#now = now;
  }

  /** False when the account has had all of it. */
  take(userID: string, what: keyof typeof BYTES_A_DAY, bytes: number): boolean {
    // The clock may have been wrong, and far ahead.
    if (Math.abs(this.#now() - this.#began) >= DAY_MS) {
      this.#began = this.#now();
      this.#taken.clear();
    }
    const key = `${what} ${userID}`;
    const taken = (this.#taken.get(key) ?? 0) + bytes + ROW_BYTES;
    if (taken > BYTES_A_DAY[what]) return false;
    this.#taken.set(key, taken);
    return true;
  }
}
