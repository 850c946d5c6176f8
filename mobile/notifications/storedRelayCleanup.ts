import { withDeadline } from "../../core/kernel/deadline";
import type { SecureStoreDoor } from "../../platform/doors";
import type { BackgroundRelayCleanup } from "./relay/BackgroundRelayCleanup";
import { LEDGER_KEY } from "./relay/storedLedger";

const LOAD_MS = 8000;

/** Ends what this device still has at a notification relay. */
export type RelayCleanup = Pick<BackgroundRelayCleanup, "retry">;

/** Most devices never had a binding: what reads and revokes one is loaded for the others alone. */
export function createStoredRelayCleanup(
  store: Pick<SecureStoreDoor, "get">,
  load: () => Promise<RelayCleanup>,
): RelayCleanup {
  let isEmpty = false;
  return {
    async retry() {
      if (isEmpty) return true;
      try {
        isEmpty = (await store.get(LEDGER_KEY)) === null;
        if (isEmpty) return true;
        const cleanup = await withDeadline(load, { timeoutMs: LOAD_MS });
        return await cleanup.retry();
      } catch {
        // The bindings may be there all the same.
        return false;
      }
    },
  };
}
