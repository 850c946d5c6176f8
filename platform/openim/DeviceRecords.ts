import { MessageStatus, type OpenImMessage } from "../../core/index";

/** Where the library keeps what only this device knows. The app hands in its encrypted store. */
export interface OpenImDeviceStore {
  read(key: string): Promise<string | undefined>;
  write(key: string, value: string): Promise<void>;
}

interface Kept {
  position?: number;
  messages: Record<string, OpenImMessage[]>;
}

const MAX_MESSAGES = 200;
/** Most messages are confirmed before this, and never touch the store. */
const WRITE_DELAY_MS = 300;

/**
 * Own messages that the service has not confirmed, and the position up to which this device has
 * been told everything. Both outlive the app.
 */
export class DeviceRecords {
  readonly #store: OpenImDeviceStore;
  readonly #key: string;
  #kept: Kept = { messages: {} };
  #writing: Promise<void> = Promise.resolve();
  #timer: ReturnType<typeof setTimeout> | undefined;

  private constructor(store: OpenImDeviceStore, key: string) {
    this.#store = store;
    this.#key = key;
  }

  static async open(store: OpenImDeviceStore, userID: string): Promise<DeviceRecords> {
    const records = new DeviceRecords(store, `openim.${userID}`);
    records.#kept = await readKept(store, records.#key);
    // Whatever was on its way when the app ended is on its way no more.
    for (const messages of Object.values(records.#kept.messages)) {
      for (const message of messages) message.status = MessageStatus.Failed;
    }
    return records;
  }

  get position(): number | undefined {
    return this.#kept.position;
  }

  set position(position: number) {
    this.#kept.position = position;
    this.#writeSoon();
  }

  /** Oldest first. */
  messages(conversationID: string): readonly OpenImMessage[] {
    return this.#kept.messages[conversationID] ?? [];
  }

  put(conversationID: string, message: OpenImMessage): void {
    const others = this.#without(conversationID, message.clientMsgID);
    const messages = [...others, message].sort((a, b) => a.createTime - b.createTime);
    this.#kept.messages[conversationID] = messages.slice(-MAX_MESSAGES);
    this.#writeSoon();
  }

  remove(conversationID: string, clientMsgID: string): void {
    const left = this.#without(conversationID, clientMsgID);
    if (left.length === this.messages(conversationID).length) return;
    if (left.length > 0) this.#kept.messages[conversationID] = left;
    else delete this.#kept.messages[conversationID];
    this.#writeSoon();
  }

  /** Resolves when everything is kept. */
  async close(): Promise<void> {
    this.#write();
    await this.#writing;
  }

  #without(conversationID: string, clientMsgID: string): OpenImMessage[] {
    return this.messages(conversationID).filter((message) => message.clientMsgID !== clientMsgID);
  }

  #writeSoon(): void {
    this.#timer ??= setTimeout(() => this.#write(), WRITE_DELAY_MS);
  }

  #write(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const text = JSON.stringify(this.#kept);
    this.#writing = this.#writing
      .then(() => this.#store.write(this.#key, text))
      // A device that can't store loses a retry after the next start, not the message in hand.
      .catch(() => {});
  }
}

async function readKept(store: OpenImDeviceStore, key: string): Promise<Kept> {
  try {
    const text = await store.read(key);
    if (text) return JSON.parse(text) as Kept;
  } catch {
    // An unreadable store costs old unsent messages; it must not keep anybody from signing in.
  }
  return { messages: {} };
}

/** For tests, and for devices without a store. */
export function memoryDeviceStore(): OpenImDeviceStore {
  const values = new Map<string, string>();
  return {
    read: async (key) => values.get(key),
    async write(key, value) {
      values.set(key, value);
    },
  };
}
