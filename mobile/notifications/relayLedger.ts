import type { SecureStoreDoor } from "../../platform/doors";

/** Names one binding of this device at a notification relay. */
export interface RelayBinding {
  readonly bindingId: string;
  readonly revision: number;
}

export interface NativeRelayPersistence {
  /** The bindings that may still have to be revoked. */
  entries(): Promise<readonly RelayBinding[]>;
}

export function createNativeRelayPersistence(
  store: Pick<SecureStoreDoor, "get">,
): NativeRelayPersistence {
  return {
    async entries() {
      const text = await store.get("velmar.relay.ledger.v1");
      if (text === null) return [];
      const ledger: unknown = JSON.parse(text);
      if (!Array.isArray(ledger)) throw new Error("旧通知转发清理记录无法读取。");
      return ledger as RelayBinding[];
    },
  };
}
