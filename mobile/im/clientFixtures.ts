import { createAccountScope } from "../../core/kernel/accountScope";
import type { OpenImEventName } from "../../core/openim/library/events";
import type { OpenImLibrary } from "../../core/openim/library/library";
import type { OpenImConversation, OpenImMessage } from "../../core/openim/library/records";
import { MessageType, SessionType } from "../../core/openim/library/values";
import type { ImClientEvent, ImLoginRequest } from "../../core/session/state/ImClient";
import { NativeImClient } from "./NativeImClient";
import type { AdapterDevice } from "./state/AdapterCore";

export const OWN = "a".repeat(64);
export const PEER = "b".repeat(64);
export const scope = createAccountScope({
  serverOrigin: "https://chat.example",
  instanceId: "00000000-0000-4000-8000-000000000001",
  userId: "account",
});

/** A client over a library that answers what a test says, and over a device that keeps nothing. */
export class ClientFixture {
  readonly events: ImClientEvent[] = [];
  readonly calls: string[] = [];
  readonly session = new AbortController();
  readonly files = new Map<string, string>();
  readonly client: NativeImClient;
  readonly #handlers = new Map<string, Set<(payload: unknown) => void>>();
  readonly #appStateListeners = new Set<(active: boolean) => void>();
  readonly #networkListeners = new Set<(isConnected: boolean) => void>();
  #isActive = true;
  /** Answers of the messaging service, by path. */
  readonly answers: Record<string, unknown> = {
    "/conversation/get_conversations": { errCode: 0, data: {} },
  };

  constructor(calls: Record<string, unknown> = {}) {
    const library = this.#library(calls);
    this.client = new NativeImClient(async () => library, this.#device());
    this.client.subscribe((event) => this.events.push(event));
  }

  request(change: Partial<ImLoginRequest> = {}): ImLoginRequest {
    return {
      scope,
      im: { userId: OWN, token: "token" },
      endpoints: { apiUrl: "https://im.example", wsUrl: "wss://im.example" },
      signal: this.session.signal,
      ...change,
    };
  }

  /** Signs in and goes through the first sync. */
  async ready(change: Partial<ImLoginRequest> = {}): Promise<void> {
    await this.client.login(this.request(change));
    this.connect();
    this.events.length = 0;
  }

  connect(): void {
    const names = ["OnConnecting", "OnConnectSuccess", "OnSyncServerStart", "OnSyncServerFinish"];
    for (const name of names) this.fire(name as OpenImEventName);
  }

  fire(name: OpenImEventName, payload?: unknown): void {
    for (const handler of [...(this.#handlers.get(name) ?? [])]) handler(payload);
  }

  /** Brings the app to the front, or sends it away. */
  show(active: boolean): void {
    this.#isActive = active;
    for (const listener of this.#appStateListeners) listener(active);
  }

  /** The device loses its network, or finds one. */
  changeNetwork(): void {
    for (const listener of this.#networkListeners) listener(true);
  }

  types(): string[] {
    return this.events.map((event) => event.type);
  }

  texts(): string[] {
    return this.events.flatMap((event) =>
      event.type === "messages"
        ? event.messages.map((message) => (message.kind === "text" ? message.text : message.kind))
        : [],
    );
  }

  #library(calls: Record<string, unknown>): OpenImLibrary {
    const answers: Record<string, unknown> = {
      getLoginStatus: async () => 3,
      getConversationIDBySessionType: async ({ sourceID }: { sourceID: string }) =>
        `si_${sourceID}`,
      findMessageList: async () => ({ totalCount: 0, findResultItems: null }),
      ...calls,
    };
    const on = (name: string, handler: (payload: unknown) => void) => {
      const handlers = this.#handlers.get(name) ?? new Set();
      this.#handlers.set(name, handlers.add(handler));
    };
    const off = (name: string, handler: (payload: unknown) => void) =>
      this.#handlers.get(name)?.delete(handler);
    return new Proxy({} as OpenImLibrary, {
      get: (_, name: string) => {
        if (name === "then") return undefined;
        if (name === "on") return on;
        if (name === "off") return off;
        if (name === "native") return answers.native;
        return (...args: unknown[]) => {
          this.calls.push(name);
          const answer = answers[name];
          return typeof answer === "function" ? answer(...args) : Promise.resolve(answer);
        };
      },
    });
  }

  #device(): AdapterDevice {
    const { files } = this;
    return {
      files: {
        documentDirectory: "file:///data/my%20app/",
        makeDirectory: async () => {},
        readText: async (path) => files.get(path),
        writeText: async (path, text) => void files.set(path, text),
        move: async (from, to) => {
          files.set(to, files.get(from) ?? "");
          files.delete(from);
        },
      },
      sha256Hex: async (text) => String(text.length),
      randomUuid: () => crypto.randomUUID(),
      appState: {
        isActive: () => this.#isActive,
        subscribe: (listener) => {
          this.#appStateListeners.add(listener);
          return () => this.#appStateListeners.delete(listener);
        },
      },
      network: {
        subscribe: (listener) => {
          this.#networkListeners.add(listener);
          return () => this.#networkListeners.delete(listener);
        },
      },
      fetch: async (url) => {
        const path = new URL(String(url)).pathname;
        const answer = this.answers[path];
        if (answer === undefined) return new Response("", { status: 500 });
        return new Response(JSON.stringify(answer));
      },
    };
  }
}

let sent = 0;

export function rawText(content: string, change: Partial<OpenImMessage> = {}): OpenImMessage {
  sent += 1;
  return {
    clientMsgID: `client-${sent}`,
    serverMsgID: `server-${sent}`,
    sendID: PEER,
    recvID: OWN,
    groupID: "",
    sessionType: SessionType.Single,
    senderNickname: "Peer",
    sendTime: 1_700_000_000_000 + sent,
    createTime: 1_700_000_000_000 + sent,
    seq: sent,
    status: 2,
    isRead: false,
    contentType: MessageType.TextMessage,
    textElem: { content },
    ...change,
  };
}

export function rawConversation(change: Partial<OpenImConversation> = {}): OpenImConversation {
  return {
    conversationID: `si_${PEER}`,
    conversationType: SessionType.Single,
    userID: PEER,
    groupID: "",
    showName: "Peer",
    unreadCount: 0,
    isPinned: false,
    isNotInGroup: false,
    recvMsgOpt: 0,
    latestMsg: "",
    ...change,
  };
}
