const DAY_MS = 86_400_000;
const MIB = 1024 * 1024;

/** Whatever is kept takes about this much besides what it says. */
const ROW_BYTES = 500;
/**
 * What one account may have kept in a day: hundreds of times what people write and send. Records such as groups and
 * reports take up memory too, for as long as there is a server. So do accounts, a hundred for each network.
 */
const BYTES_A_DAY = {
  texts: 100 * MIB,
  files: 5000 * MIB,
  records: 2 * MIB,
  /** Not kept, but told to all members. */
  groupChanges: 2 * MIB,
  accounts: 100 * ROW_BYTES,
};

/** Nobody fills the disk alone. */
export class Allowance {
  readonly #now: () => number;
  #began = 0;
  #taken = new Map<string, number>();

  constructor(now: () => number) {
    this.#now = now;
  }

  /** False when there is no room for so much: nothing is taken then. */
  take(who: string, what: keyof typeof BYTES_A_DAY, bytes: number, rows = 1): boolean {
    if (!this.has(who, what, bytes, rows)) return false;
    const key = `${what} ${who}`;
    this.#taken.set(key, (this.#taken.get(key) ?? 0) + bytes + rows * ROW_BYTES);
    return true;
  }

  /** `who`: an account, or a network for what is made without one. */
  has(who: string, what: keyof typeof BYTES_A_DAY, bytes = 0, rows = 1): boolean {
    // The clock may have been wrong, and far ahead.
    if (Math.abs(this.#now() - this.#began) >= DAY_MS) {
      this.#began = this.#now();
      this.#taken.clear();
    }
    const taken = this.#taken.get(`${what} ${who}`) ?? 0;
    return taken + bytes + rows * ROW_BYTES <= BYTES_A_DAY[what];
  }
}
