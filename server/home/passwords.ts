import { SerialQueue } from "../../lib/serialQueue";
import { FairQueue } from "../FairQueue";
import { HomeError } from "../failures";
import { networkOf } from "../network";
import { isPassword } from "../secrets";
import type { AccountRow } from "../store/records";
import type { HomeRequest } from "./route";

/** People mistype. */
const FREE_TRIES = 5;
const FIRST_PAUSE_MS = 1000;
/** Twice this is less than a client waits: whoever has the right password gets in all the same. */
const LONGEST_PAUSE_MS = 6000;
/** One that is looked at, and one behind it. */
const MAX_PENDING = 2;
const FORGOTTEN_AFTER_MS = 15 * 60_000;
/** So many wrong ones are no mistakes. */
const SUSPICIOUS_TRIES = 100;

interface Tries {
  count: number;
  lastAt: number;
  queue: SerialQueue;
}

/**
 * Slows down whoever guesses passwords, by account and source. The account's owner notices nothing elsewhere; in
 * the same network, or behind a proxy that is not named in the settings, several guessers can keep the owner out.
 */
export class PasswordTries {
  readonly #tries = new Map<string, Tries>();
  /** Wrong passwords for each account, from anywhere. */
  readonly #wrong = new Map<string, { count: number; lastAt: number }>();
  readonly #now: () => number;

  constructor(now: () => number) {
    this.#now = now;
  }

  async run(key: string, check: () => Promise<boolean>): Promise<boolean> {
    const tries = this.#triesOf(key);
    const isSlow = tries.count >= FREE_TRIES;
    if (isSlow && tries.queue.pending >= MAX_PENDING) throw new HomeError(429, "RATE_LIMITED");
    // Counted before the answer is known: many may be tried at once.
    tries.count += 1;
    const step = tries.count - FREE_TRIES;
    try {
      const isRight = await (isSlow ? tries.queue.run(() => pause(step).then(check)) : check());
      if (isRight) tries.count = 0;
      return isRight;
    } catch (error) {
      // Nobody has looked at the password. Invented names without end would stay in memory.
      tries.count = Math.max(0, tries.count - 1);
      if (tries.count === 0 && this.#tries.get(key) === tries) this.#tries.delete(key);
      throw error;
    }
  }

  /** Tells the server's keeper of somebody who goes on and on. Refusing would lock out the owner. */
  noteWrong({ userID, username }: Pick<AccountRow, "userID" | "username">): void {
    const now = this.#now();
    const known = this.#wrong.get(userID);
    const isRecent = known && known.lastAt > now - FORGOTTEN_AFTER_MS;
    const count = isRecent ? known.count + 1 : 1;
    this.#wrong.set(userID, { count, lastAt: now });
    if (count !== SUSPICIOUS_TRIES) return;
    console.error(`Somebody guesses the password of "${username}": ${count} wrong ones by now.`);
  }

  /** The latest stand last, so that the forgotten ones are found at once. */
  #triesOf(key: string): Tries {
    const now = this.#now();
    const known = this.#tries.get(key);
    this.#tries.delete(key);
    for (const [other, { lastAt }] of this.#tries) {
      if (lastAt > now - FORGOTTEN_AFTER_MS) break;
      this.#tries.delete(other);
    }
    const isRecent = known && known.lastAt > now - FORGOTTEN_AFTER_MS;
    const tries = isRecent ? known : { count: 0, lastAt: now, queue: new SerialQueue() };
    tries.lastAt = now;
    this.#tries.set(key, tries);
    return tries;
  }
}

function pause(step: number): Promise<void> {
  const length = Math.min(FIRST_PAUSE_MS * 2 ** (step - 1), LONGEST_PAUSE_MS);
  return new Promise((resolve) => setTimeout(resolve, length));
}

/** Each takes a processor for a while, and a thread that files wait for too. */
const hashing = new FairQueue({ width: 1, each: 1 });
const MAX_WAITING = 100;

/** Makes or compares the hash of a password; networks take turns. */
export async function inTurn<Result>(
  { address }: HomeRequest,
  hash: () => Promise<Result>,
): Promise<Result> {
  const network = networkOf(address);
  if (hashing.waiting(network) >= MAX_WAITING) throw new HomeError(503, "AUTH_BUSY");
  return hashing.run(network, hash);
}

/** An unknown name takes as long as a wrong password. */
export async function isPasswordOf(
  request: HomeRequest,
  account: AccountRow | undefined,
  password: string,
  name = "",
): Promise<boolean> {
  const { passwordTries } = request.hub;
  const whose = account?.userID ?? name.normalize("NFKC").toLowerCase();
  const source = JSON.stringify([whose, ...sourceOf(request)]);
  const isRight = await passwordTries.run(source, () =>
    inTurn(request, () => isPassword(password, account?.password ?? "")),
  );
  if (account && !isRight) passwordTries.noteWrong(account);
  return isRight;
}

/** The account whose password it is, still after the wait: its owner may have changed it meanwhile. */
export async function accountWithPassword(
  request: HomeRequest,
  account: AccountRow | undefined,
  password: string,
  name?: string,
): Promise<AccountRow> {
  const isRight = await isPasswordOf(request, account, password, name);
  const current = account && request.hub.account(account.userID);
  if (!isRight || !current || current.password !== account.password) {
    throw new HomeError(401, "AUTH_INVALID_CREDENTIALS");
  }
  return current;
}

/** The network that asks, and which page there: any page that is open in a browser can send a password. */
function sourceOf({ address, headers, origin }: HomeRequest): [network: string, page: string] {
  const page = headers.get("origin");
  const kind = page === null ? "none" : page === origin ? "own" : "other";
  return [networkOf(address), kind];
}
