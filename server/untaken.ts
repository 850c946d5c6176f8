/**
 * When more than this lies here for all clients together, untaken or not yet whole, those of the account with the most
 * are cut off. They catch up when they come back.
 */
const MAX_BYTES = 64 * 1024 * 1024;

/** What lies in memory for one client. */
export interface Untaken {
  account: string;
  bytes(): number;
  /** Cuts the client off. */
  end(): void;
}

const PAUSE_MS = 10;

const known = new Set<Untaken>();
let isCounting = false;

/** To be called again when it has grown. Thousands may grow at once: all are counted together. */
export function noteUntaken(one: Untaken): void {
  known.add(one);
  if (isCounting) return;
  isCounting = true;
  setTimeout(relieve, PAUSE_MS).unref();
}

export function forgetUntaken(one: Untaken): void {
  known.delete(one);
}

/** Ends connections until the rest has room. */
function relieve(): void {
  isCounting = false;
  const all = [...known].map((one) => ({ one, account: one.account, bytes: one.bytes() }));
  let sum = all.reduce((bytes, each) => bytes + each.bytes, 0);
  if (sum <= MAX_BYTES) return;
  const ofAccount = new Map<string, number>();
  for (const { account, bytes } of all) {
    ofAccount.set(account, (ofAccount.get(account) ?? 0) + bytes);
  }
  const weight = (account: string) => ofAccount.get(account) ?? 0;
  all.sort((a, b) => weight(b.account) - weight(a.account) || b.bytes - a.bytes);
  for (const { one, bytes } of all) {
    known.delete(one);
    one.end();
    sum -= bytes;
    if (sum <= MAX_BYTES) return;
  }
}
