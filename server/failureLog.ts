import { isDamage } from "./store/damage";

const MINUTE_MS = 60_000;
const DAMAGED =
  "The data file is damaged, so some chats can't be read. " +
  "Stop the server, and put a copy from before in its place.";

/** How often each failure has come again since the log last told of it. */
const again = new Map<string, number>();
let hasToldOfDamage = false;

/** For whoever keeps the server: a failure with all that is known, then once a minute how often it came again. */
export function logFailure(error: unknown, ...about: string[]): void {
  if (isDamage(error)) {
    tellOfDamage();
    return;
  }
  // Each time it may name another file.
  const kind = String(error).replace(/'.*'/, "a file");
  const count = again.get(kind);
  again.set(kind, count === undefined ? 0 : count + 1);
  if (count !== undefined) return;
  console.error(...about, error);
  tellLater(kind);
}

export function tellOfDamage(): void {
  if (!hasToldOfDamage) console.error(DAMAGED);
  hasToldOfDamage = true;
}

function tellLater(kind: string): void {
  const tell = () => {
    const count = again.get(kind);
    if (!count) {
      again.delete(kind);
      return;
    }
    console.error(`${count} more times in the last minute: ${kind}`);
    again.set(kind, 0);
    tellLater(kind);
  };
  setTimeout(tell, MINUTE_MS).unref();
}
