import { randomUUID } from "node:crypto";
import { type AuthSession, AuthSessionSchema } from "../core/kernel/signInRecords";
import type { OpenImEvent, OpenImEventName } from "../core/openim/library/events";
import type { OpenImLibrary } from "../core/openim/library/library";
import { createOpenImLibrary } from "../platform/openim/createOpenImLibrary";
import type { OpenImDeviceStore } from "../platform/openim/DeviceRecords";
import { directFetch } from "../server/answer";
import { Hub, type HubOptions } from "../server/Hub";
import { directTransport } from "../server/im/service";

export const TEST_ORIGIN = "http://localhost:4620";
export const TEST_PASSWORD = "correct horse";

/** A chat server inside the test's own process, with accounts and their libraries. */
export interface TestService {
  hub: Hub;
  /** Stands in for `fetch`; every address below `TEST_ORIGIN` works. */
  fetch: typeof fetch;
  register(displayName: string): Promise<AuthSession>;
  /** A library that is not signed in yet. */
  library(store?: OpenImDeviceStore): OpenImLibrary;
  /** A new account whose library is signed in and synchronized. */
  user(displayName: string): Promise<TestUser>;
  /** One more device of an account. */
  device(auth: AuthSession, store?: OpenImDeviceStore): Promise<TestUser>;
  befriend(a: TestUser, b: TestUser): Promise<void>;
  /** One request to the messaging service's plain HTTP side; gives the whole answer. */
  rest(user: TestUser, path: string, body: unknown): Promise<RestAnswer>;
  close(): Promise<void>;
}

export interface RestAnswer {
  errCode: number;
  // Each path has a record of its own; tests compare the part they mean.
  data: Record<string, never> | null;
}

export interface TestUser {
  id: string;
  auth: AuthSession;
  im: OpenImLibrary;
  /** Everything the library has told, in order. */
  events: OpenImEvent[];
  names(): OpenImEventName[];
  /** Resolves with the next event of that name, or with one that has come already. */
  next(name: OpenImEventName): Promise<OpenImEvent>;
  send(
    to: { user?: string; group?: string },
    text: string,
  ): ReturnType<OpenImLibrary["sendMessage"]>;
}

export function createTestService(options: HubOptions = {}): TestService {
  const hub = new Hub(options);
  const transport = directTransport(hub);
  const call = directFetch(hub);
  const libraries: OpenImLibrary[] = [];

  const service: TestService = {
    hub,
    fetch: call,
    async register(displayName) {
      const input = { requestId: randomUUID(), password: TEST_PASSWORD, displayName };
      const body = JSON.stringify(input);
      const response = await call(`${TEST_ORIGIN}/v1/auth/register`, { method: "POST", body });
      return AuthSessionSchema.parse(await response.json());
    },
    library(store) {
      const library = createOpenImLibrary({ transport, ...(store ? { store } : undefined) });
      libraries.push(library);
      return library;
    },
    user: async (displayName) => service.device(await service.register(displayName)),
    async device(auth, store) {
      const user = testUser(auth, service.library(store));
      await signIn(user);
      return user;
    },
    async befriend(a, b) {
      await a.im.addFriend({ toUserID: b.id, reqMsg: "" });
      await b.im.acceptFriendApplication({ toUserID: a.id, handleMsg: "" });
    },
    async rest({ auth }, path, body) {
      const response = await call(`${TEST_ORIGIN}/im${path}`, {
        method: "POST",
        headers: { token: auth.im.token, operationID: randomUUID() },
        body: JSON.stringify(body),
      });
      return (await response.json()) as RestAnswer;
    },
    async close() {
      for (const library of libraries) await library.logout();
      hub.close();
    },
  };
  return service;
}

export async function signIn({ im, auth, next }: TestUser): Promise<void> {
  await im.initSDK({
    apiAddr: `${TEST_ORIGIN}/im`,
    wsAddr: `${TEST_ORIGIN.replace("http", "ws")}/im`,
    dataDir: "",
    logFilePath: "",
    logLevel: 2,
    isLogStandardOutput: false,
  });
  const synced = next("OnSyncServerFinish");
  await im.login({ userID: auth.im.userId, token: auth.im.token });
  await synced;
}

function testUser(auth: AuthSession, im: OpenImLibrary): TestUser {
  const events: OpenImEvent[] = [];
  const waiting: { name: OpenImEventName; resolve(event: OpenImEvent): void }[] = [];
  for (const name of EVENT_NAMES) {
    im.on(name, (payload) => {
      const event = { name, payload } as OpenImEvent;
      events.push(event);
      const index = waiting.findIndex((wait) => wait.name === name);
      if (index >= 0) waiting.splice(index, 1)[0]?.resolve(event);
    });
  }
  return {
    id: auth.im.userId,
    auth,
    im,
    events,
    names: () => events.map(({ name }) => name),
    next(name) {
      const known = events.find((event) => event.name === name);
      return known
        ? Promise.resolve(known)
        : new Promise((resolve) => waiting.push({ name, resolve }));
    },
    async send({ user = "", group = "" }, text) {
      const message = await im.createTextMessage(text);
      return im.sendMessage({ recvID: user, groupID: group, message });
    },
  };
}

const EVENT_NAMES: readonly OpenImEventName[] = [
  "OnConnecting",
  "OnConnectSuccess",
  "OnConnectFailed",
  "OnSyncServerStart",
  "OnSyncServerFinish",
  "OnSyncServerFailed",
  "OnUserTokenExpired",
  "OnUserTokenInvalid",
  "OnKickedOffline",
  "OnRecvCustomBusinessMessage",
  "OnRecvNewMessages",
  "OnRecvOfflineNewMessages",
  "OnRecvC2CReadReceipt",
  "OnNewRecvMessageRevoked",
  "OnMsgDeleted",
  "OnConversationChanged",
  "OnNewConversation",
  "OnFriendApplicationAdded",
  "OnFriendApplicationAccepted",
  "OnFriendApplicationRejected",
  "OnFriendAdded",
  "OnFriendDeleted",
  "OnFriendInfoChanged",
  "OnBlackAdded",
  "OnBlackDeleted",
  "OnJoinedGroupAdded",
  "OnJoinedGroupDeleted",
  "OnGroupDismissed",
  "OnGroupInfoChanged",
  "OnGroupMemberAdded",
  "OnGroupMemberDeleted",
  "OnGroupMemberInfoChanged",
  "OnGroupApplicationAdded",
  "OnGroupApplicationAccepted",
  "OnGroupApplicationRejected",
];
