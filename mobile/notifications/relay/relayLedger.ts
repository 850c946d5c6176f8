import {
  type NativeRelayLedgerEntry,
  NativeRelayLedgerEntrySchema,
  type RelayBindingName,
  RelayBindingNameSchema,
} from "../../../core/api/relayRecords";
import { LEDGER_KEY } from "./storedLedger";

const ENTRY_PREFIX = "velmar.relay.device.";
const CONSENT_PREFIX = "velmar.relay.consent.";
const MAX_BINDINGS = 8;
const MAX_ENTRY_LENGTH = 8192;

/** Whether an account may be told of its messages through the relay; on iPhones also with the number on the icon. */
export type RelayConsent = boolean | "apns-badge";

export interface NativeRelayPersistence {
  consent(scopeKey: string): Promise<RelayConsent>;
  setConsent(scopeKey: string, consent: RelayConsent): Promise<void>;
  /** The bindings that may still have to be revoked. */
  entries(): Promise<readonly NativeRelayLedgerEntry[]>;
  /** Replaces the entry of the same binding and revision. */
  save(entry: NativeRelayLedgerEntry): Promise<void>;
  remove(binding: RelayBindingName): Promise<void>;
}

export interface RelayStorage {
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
  /** SHA-256 as lower-case hexadecimal digits. */
  digest(text: string): Promise<string>;
}

/**
 * What the device keeps about its bindings. An entry is written before the index names it, and is removed after:
 * the index never names a missing one. Operations that overlap are refused, so that none works on an old index.
 */
export function createNativeRelayPersistence(storage: RelayStorage): NativeRelayPersistence {
  let isBusy = false;

  const alone =
    <Input extends readonly unknown[], Result>(operation: (...input: Input) => Promise<Result>) =>
    async (...input: Input): Promise<Result> => {
      if (isBusy) throw new Error("本机通知转发存储仍未结束。");
      isBusy = true;
      try {
        return await operation(...input);
      } finally {
        isBusy = false;
      }
    };

  const readIndex = async () => parseIndex(await storage.get(LEDGER_KEY));
  const writeIndex = (index: readonly RelayBindingName[]) =>
    storage.set(LEDGER_KEY, JSON.stringify(index));
  const consentKey = async (scopeKey: string) =>
    `${CONSENT_PREFIX}${await storage.digest(scopeKey)}`;

  return {
    consent: alone(async (scopeKey: string) => {
      const text = await storage.get(await consentKey(scopeKey));
      return text === "apns-badge" ? text : text === "true";
    }),

    setConsent: alone(async (scopeKey: string, consent: RelayConsent) =>
      storage.set(await consentKey(scopeKey), String(consent)),
    ),

    entries: alone(async () => {
      const entries: NativeRelayLedgerEntry[] = [];
      for (const binding of await readIndex()) {
        entries.push(parseEntry(await storage.get(entryKey(binding)), binding));
      }
      return entries;
    }),

    save: alone(async (given: NativeRelayLedgerEntry) => {
      const entry = NativeRelayLedgerEntrySchema.parse(given);
      const index = await readIndex();
      const isNew = !index.some((binding) => isSameBinding(binding, entry));
      if (isNew && index.length >= MAX_BINDINGS) {
        throw new Error("旧通知转发清理记录已达上限。");
      }
      await storage.set(entryKey(entry), JSON.stringify(entry));
      const { bindingId, revision } = entry;
      if (isNew) await writeIndex([...index, { bindingId, revision }]);
    }),

    remove: alone(async (binding: RelayBindingName) => {
      const index = await readIndex();
      await writeIndex(index.filter((other) => !isSameBinding(other, binding)));
      await storage.remove(entryKey(binding));
    }),
  };
}

export function isSameBinding(one: RelayBindingName, other: RelayBindingName): boolean {
  return one.bindingId === other.bindingId && one.revision === other.revision;
}

const entryKey = ({ bindingId, revision }: RelayBindingName) =>
  `${ENTRY_PREFIX}${bindingId}.${revision}`;

function parseIndex(text: string | null): RelayBindingName[] {
  if (text === null) return [];
  const index = RelayBindingNameSchema.array().max(MAX_BINDINGS).parse(JSON.parse(text));
  if (new Set(index.map(entryKey)).size < index.length) {
    throw new Error("旧通知转发清理记录无法读取。");
  }
  return index;
}

function parseEntry(text: string | null, binding: RelayBindingName): NativeRelayLedgerEntry {
  if (text === null || text.length > MAX_ENTRY_LENGTH) {
    throw new Error("旧通知转发清理记录无法读取。");
  }
  const entry = NativeRelayLedgerEntrySchema.parse(JSON.parse(text));
  if (!isSameBinding(entry, binding)) throw new Error("旧通知转发记录归属不符。");
  return entry;
}
