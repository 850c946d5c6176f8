/*
 * Builds relay ledger entries and an in-memory secret store, so that tests run the real
 * persistence code on a plain map with real SHA-256 digests.
 */
import { createHash, randomBytes, randomUUID } from "node:crypto";
import type { NativeRelayLedgerEntry } from "../../../core/api/relayRecords";
import { createNativeRelayPersistence, type RelayStorage } from "./relayLedger";
import { createRelayOwnerSecret } from "./relaySecrets";

export const relayConfiguration = {
  relayOrigin: "https://relay.example",
  appId: "chat.pelio.app",
  environment: "production",
} as const;

/**
 * Draws fresh ids on each call, so two entries count as different bindings unless a change gives
 * them the same id. The change is spread last and wins, even where it sets a field to undefined.
 */
export function ledgerEntry(change: Partial<NativeRelayLedgerEntry> = {}): NativeRelayLedgerEntry {
  return {
    ...relayConfiguration,
    instanceId: randomUUID(),
    bindingId: randomUUID(),
    revision: 1,
    ownerSecret: createRelayOwnerSecret(randomBytes),
    grant: "grant",
    expiresAtMs: Date.now() + 86_400_000,
    provider: "fcm",
    installationId: randomUUID(),
    ...change,
  };
}

/** The secure store of a device. */
export class TestSecrets implements RelayStorage {
  readonly texts = new Map<string, string>();
  get = async (key: string) => this.texts.get(key) ?? null;
  set = async (key: string, text: string) => void this.texts.set(key, text);
  remove = async (key: string) => void this.texts.delete(key);
  digest = async (text: string) => createHash("sha256").update(text).digest("hex");
}

/**
 * Passing the secrets of an earlier ledger acts as a restart: new persistence over the same texts.
 */
export function testLedger(secrets = new TestSecrets()) {
  return { secrets, persistence: createNativeRelayPersistence(secrets) };
}
