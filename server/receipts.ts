import type { Hub } from "./Hub";

const LIFE_MS = 86_400_000;

/** Remembers for a day what a request was answered, so that the same one changes nothing again. */
export function keepReceipt(hub: Hub, userID: string, id: string, answer: unknown): void {
  dropOldReceipts(hub);
  hub.store.put("receipt", userID, id, { at: hub.now(), answer });
}

function dropOldReceipts(hub: Hub): void {
  for (const [userID, id] of hub.tables.receipt.below(hub.now() - LIFE_MS)) {
    hub.store.drop("receipt", userID, id);
  }
}
