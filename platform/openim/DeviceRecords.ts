import {
  directConversationID,
  groupConversationID,
} from "../../core/openim/library/conversationIds";
import type { OpenImMessage } from "../../core/openim/library/records";
import { MessageStatus } from "../../core/openim/library/values";
import { isWireRecord } from "../../core/openim/wireChecks";
import { SerialQueue } from "../../lib/serialQueue";

/**
 * Where the library keeps what only this device knows: texts by their names, in a folder for each account. The app
 * hands in its encrypted store.
 */
export interface OpenImDeviceStore {
  readAll(folder: string): Promise<ReadonlyMap<string, string>>;
  write(folder: string, name: string, text: string): Promise<void>;
  /** Succeeds when nothing is there. */
  remove(folder: string, name: string): Promise<void>;
}

const MAX_MESSAGES = 200;

/** The folder of an account's records. */
export const deviceFolder = (userID: string): string => `openim.${userID}`;

/**
 * Own messages that the service has not confirmed. They outlive the app. Each is kept for itself: another window of the
 * app may write beside this one.
 */
export class DeviceRecords {
  readonly #store: OpenImDeviceStore;
  readonly #folder: string;
  readonly #messages = new Map<string, OpenImMessage>();
  readonly #writes = new SerialQueue();

  private constructor(store: OpenImDeviceStore, userID: string) {
    this.#store = store;
    this.#folder = deviceFolder(userID);
  }

  static async open(store: OpenImDeviceStore, userID: string): Promise<DeviceRecords> {
    const records = new DeviceRecords(store, userID);
    // An unreadable store costs old unsent messages; it must not keep anybody from signing in.
    const texts = await store.readAll(records.#folder).catch(() => new Map<string, string>());
    for (const [name, text] of texts) records.#take(name, text);
    return records;
  }

  /** Oldest first. */
  messages(conversationID: string): readonly OpenImMessage[] {
    return [...this.#messages.values()]
      .filter((message) => conversationOf(message) === conversationID)
      .sort((a, b) => a.createTime - b.createTime);
  }

  put(message: OpenImMessage): void {
    this.#messages.set(message.clientMsgID, message);
    const text = JSON.stringify(message);
    this.#write(() => this.#store.write(this.#folder, message.clientMsgID, text));
    const excess = this.messages(conversationOf(message)).slice(0, -MAX_MESSAGES);
    for (const { clientMsgID } of excess) this.remove(clientMsgID);
  }

  remove(clientMsgID: string): void {
    if (!this.#messages.delete(clientMsgID)) return;
    this.#write(() => this.#store.remove(this.#folder, clientMsgID));
  }

  /** Resolves when everything is kept. */
  close(): Promise<void> {
    return this.#writes.idle();
  }

  #write(write: () => Promise<void>): void {
    // A device that can't store loses a retry after the next start, not the message in hand.
    this.#writes.run(write).catch(() => {});
  }

  /** What can't be read is left alone: it must not harm what stands beside it. */
  #take(name: string, text: string): void {
    const value = parsed(text);
    if (isUnsent(value) && value.clientMsgID === name) {
      // Whatever was on its way when the app ended is on its way no more.
      this.#messages.set(name, { ...value, status: MessageStatus.Failed });
    }
  }
}

/** The chat that an own message was written in. */
export function conversationOf({ sendID, recvID, groupID }: OpenImMessage): string {
  return groupID ? groupConversationID(groupID) : directConversationID(sendID, recvID);
}

function isUnsent(value: unknown): value is OpenImMessage {
  return (
    isWireRecord(value) &&
    typeof value.clientMsgID === "string" &&
    typeof value.sendID === "string" &&
    typeof value.recvID === "string" &&
    typeof value.groupID === "string" &&
    typeof value.createTime === "number"
  );
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** For tests, and for devices without a store. */
export function memoryDeviceStore(): OpenImDeviceStore {
  const folders = new Map<string, Map<string, string>>();
  return {
    readAll: async (folder) => new Map(folders.get(folder)),
    async write(folder, name, text) {
      const texts = folders.get(folder) ?? new Map<string, string>();
      folders.set(folder, texts.set(name, text));
    },
    async remove(folder, name) {
      folders.get(folder)?.delete(name);
    },
  };
}
