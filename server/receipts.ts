import type { Hub } from "./Hub";

const LIFE_MS = 86_400_000;

/** Remembers for a day what a request was answered, so that the same one changes nothing again. */
export function keepReceipt(hub: Hub, userID: string, id: string, answer: unknown): void {
  dropOldReceipts(hub, userID);
  hub.store.put("receipt", userID, id, { at: hub.now(), answer });
}

export function dropOldReceipts(hub: Hub, userID: string): void {
  // Oldest first.
  for (const [id, { at }] of hub.tables.receipt.of(userID)) {
    if (at >= hub.now() - LIFE_MS) return;
    hub.store.drop("receipt", userID, id);
  }
}
