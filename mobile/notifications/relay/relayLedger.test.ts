/*
 * Checks the ledger of relay bindings and the background cleanup that revokes them, both on
 * in-memory secrets. Tests of refused or damaged data copy the stored texts first and compare them
 * afterwards, which shows that the failure left the store as it was. The cleanup tests replace the
 * relay with a stub whose answer they choose, and the last one also supplies the clock.
 */
import { randomBytes } from "node:crypto";
import { expect, it } from "vitest";
import type { NativeRelayLedgerEntry } from "../../../core/api/relayRecords";
import { BackgroundRelayCleanup } from "./BackgroundRelayCleanup";
import { ledgerEntry, relayConfiguration, TestSecrets, testLedger } from "./relayFixtures";
import { createNativeRelayPersistence } from "./relayLedger";
import { createRelayOwnerSecret } from "./relaySecrets";

it("keeps bindings over a restart, in order, and replaces an entry in its place", async () => {
  const { secrets, persistence } = testLedger();
  const [one, two] = [ledgerEntry(), ledgerEntry()];
  await persistence.save(one);
  await persistence.save(two);
  // Same binding id and revision as the first entry, so the save overwrites the text and leaves
  // the index alone. That is why it still comes before the second entry.
  const confirmed = { ...one, confirmedTokenHash: "a".repeat(64) };
  await persistence.save(confirmed);
  expect(await testLedger(secrets).persistence.entries()).toEqual([confirmed, two]);
  await persistence.remove(one);
  expect(await persistence.entries()).toEqual([two]);
  // The index holds ids in its text, not in its key, so this looks for a leftover entry that the
  // index no longer names.
  expect([...secrets.texts.keys()].filter((key) => key.includes(one.bindingId))).toEqual([]);
});

it("refuses a ninth binding and changes nothing", async () => {
  const { secrets, persistence } = testLedger();
  // Saved one after the other, because persistence refuses calls that overlap.
  for (let i = 0; i < 8; i += 1) await persistence.save(ledgerEntry());
  const before = new Map(secrets.texts);
  await expect(persistence.save(ledgerEntry())).rejects.toThrow("旧通知转发清理记录已达上限。");
  expect(secrets.texts).toEqual(before);
});

// The 8193 spaces are one character over the limit of 8192, and the length is checked before the
// JSON is parsed. The last case is a valid entry under the wrong key, so only the comparison with
// the index catches it.
it.each<[string, (texts: Map<string, string>, key: string) => void, string]>([
  ["is gone", (texts, key) => texts.delete(key), "旧通知转发清理记录无法读取。"],
  ["is too long", (texts, key) => texts.set(key, " ".repeat(8193)), "旧通知转发清理记录无法读取。"],
  [
    "is another one",
    (texts, key) => texts.set(key, JSON.stringify(ledgerEntry())),
    "旧通知转发记录归属不符。",
  ],
])("says so and touches nothing when an entry %s", async (_, damage, message) => {
  const { secrets, persistence } = testLedger();
  const entry = ledgerEntry();
  await persistence.save(entry);
  damage(secrets.texts, `velmar.relay.device.${entry.bindingId}.1`);
  const before = new Map(secrets.texts);
  await expect(persistence.entries()).rejects.toThrow(message);
  expect(secrets.texts).toEqual(before);
});

it("refuses operations that overlap, until the first has ended", async () => {
  const { persistence } = testLedger();
  // Not awaited on purpose: the call marks the ledger busy before it returns its promise, so the
  // save below meets it still running.
  const first = persistence.entries();
  await expect(persistence.save(ledgerEntry())).rejects.toThrow("本机通知转发存储仍未结束。");
  await first;
  await persistence.save(ledgerEntry());
});

it("keeps the consent of each account", async () => {
  const { persistence } = testLedger();
  await persistence.setConsent("ann", "apns-badge");
  await persistence.setConsent("ben", true);
  await persistence.setConsent("ben", false);
  expect(await persistence.consent("ann")).toBe("apns-badge");
  expect(await persistence.consent("ben")).toBe(false);
  // An account without a stored consent reads as false, the same as one that has withdrawn it.
  expect(await persistence.consent("cem")).toBe(false);
});

it("makes owner secrets as base64url has them", () => {
  const bytes = randomBytes(32);
  // 32 bytes give 43 characters, without padding.
  expect(createRelayOwnerSecret(() => bytes)).toBe(bytes.toString("base64url"));
});

// Each row gives the changes to the saved entries, whether there is a relay to ask, and whether
// the cleanup should succeed.
it.each<[string, Partial<NativeRelayLedgerEntry>[], boolean, boolean]>([
  ["nothing is left", [], true, true],
  ["all can be revoked", [{}, { provider: "jpush" }], true, true],
  ["there is no relay to ask", [{}], false, false],
  ["one belongs to another relay", [{ relayOrigin: "https://other.example" }, {}], true, false],
  ["one names no app", [{ appId: undefined }], true, false],
  ["one is of another push service", [{ provider: "apns" }], true, false],
] as const)(
  "a device without a relay session cleans up: %s",
  async (_, changes, hasRelay, isClean) => {
    const { persistence } = testLedger();
    for (const change of changes) await persistence.save(ledgerEntry(change));
    const central = { configuration: relayConfiguration, revoke: async () => true };
    const cleanup = new BackgroundRelayCleanup(persistence, hasRelay ? central : undefined);
    const pass = cleanup.retry();
    // A second call during a pass gets the very same promise instead of starting another pass.
    expect(cleanup.retry()).toBe(pass);
    expect(await pass).toBe(isClean);
    expect(await cleanup.retry()).toBe(isClean);
    // All or nothing: with one entry of another relay and one of this relay, both are still there
    // afterwards.
    expect(await persistence.entries()).toHaveLength(isClean ? 0 : changes.length);
  },
);

it("a cleanup that the relay refuses is tried again after a minute", async () => {
  let now = 0;
  let answer = false;
  let asked = 0;
  const secrets = new TestSecrets();
  const persistence = createNativeRelayPersistence(secrets);
  await persistence.save(ledgerEntry());
  const revoke = async () => {
    asked += 1;
    return answer;
  };
  const central = { configuration: relayConfiguration, revoke };
  const cleanup = new BackgroundRelayCleanup(persistence, central, () => now);
  expect(await cleanup.retry()).toBe(false);
  // From here on the relay would agree, so the next false can come only from the waiting time.
  answer = true;
  now = 59_999;
  expect(await cleanup.retry()).toBe(false);
  // One millisecond short of the minute, the relay has not even been asked a second time.
  expect(asked).toBe(1);
  now = 60_000;
  expect(await cleanup.retry()).toBe(true);
});
