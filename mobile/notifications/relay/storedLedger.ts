/** The index of the bindings in the secure store. */
export const LEDGER_KEY = "velmar.relay.ledger.v1";
