import type { OpenImLocalCalls } from "../../core/openim/library/calls";
import type { OpenImLibrary } from "../../core/openim/library/library";
import { LoginStatus } from "../../core/openim/library/values";
import {
  OPENIM_CHANGE_NAMES,
  type OpenImRemoteCallName,
  type OpenImTransport,
} from "../../core/openim/library/wire";
import { DeviceRecords, memoryDeviceStore, type OpenImDeviceStore } from "./DeviceRecords";
import { EventHandlers } from "./EventHandlers";
import { KnownGroups } from "./KnownGroups";
import {
  customMessage,
  type NewMessageOptions,
  quoteMessage,
  textAtMessage,
  textMessage,
} from "./newMessages";
import { ServiceClock } from "./ServiceClock";
import { ServiceLink } from "./ServiceLink";
import { withUnsentMessages } from "./unsentMessages";

export interface OpenImLibraryOptions {
  transport: OpenImTransport;
  /** Keeps unsent messages beyond the end of the app. */
  store?: OpenImDeviceStore;
  newId?: () => string;
  now?: () => number;
}

/** The calls that go to the service as they are; what the library does more for some of them comes after. */
const SERVICE_CALLS = [
  "getConversationListSplit",
  "getMultipleConversation",
  "getConversationIDBySessionType",
  "getFriendListPage",
  "getSpecifiedFriendsInfo",
  "getFriendApplicationListAsRecipient",
  "getFriendApplicationListAsApplicant",
  "getJoinedGroupListPage",
  "getGroupMemberList",
  "searchGroupMembers",
  "getGroupApplicationListAsRecipient",
  "getGroupApplicationListAsApplicant",
  ...OPENIM_CHANGE_NAMES,
] as const satisfies readonly OpenImRemoteCallName[];

/** The client library of the messaging service, over whatever transport it is given. */
export function createOpenImLibrary({
  transport,
  store = memoryDeviceStore(),
  newId = () => crypto.randomUUID(),
  now = Date.now,
}: OpenImLibraryOptions): OpenImLibrary {
  const handlers = new EventHandlers();
  let address = "";
  let records: DeviceRecords | undefined;
  const clock = new ServiceClock(now);
  const message: NewMessageOptions = { ownUserID: "", newId, now: clock.now };
  const link = new ServiceLink({
    transport,
    newId,
    now,
    onEvents(events) {
      groups.receive(events);
      for (const event of events) handlers.emit(event);
    },
    onServiceTime: (sentAt) => clock.hear(sentAt),
  });
  const call = (name: OpenImRemoteCallName, argument: unknown, operationID = newId()) =>
    link.call(name, argument, operationID);
  const groups = new KnownGroups(call, clock.now);

  async function logout(): Promise<undefined> {
    link.close();
    groups.reset("");
    await records?.close();
    records = undefined;
    return undefined;
  }

  const local: Omit<Pick<OpenImLibrary, keyof OpenImLocalCalls>, "discardMessages"> = {
    async initSDK(config) {
      address = config.wsAddr;
      return true;
    },
    async login(credentials) {
      message.ownUserID = credentials.userID;
      groups.reset(credentials.userID);
      records = await DeviceRecords.open(store, credentials.userID);
      await link.open(address, credentials);
      return undefined;
    },
    logout,
    unInitSDK: logout,
    getLoginStatus: async () => (link.isOpen ? LoginStatus.Logged : LoginStatus.Logout),
    async networkStatusChanged(isAway) {
      if (isAway) link.move();
      else link.check();
      return undefined;
    },
    async setAppBackgroundStatus(isInBackground) {
      link.setInBackground(isInBackground);
      return undefined;
    },
    createTextMessage: async (text) => textMessage(message, text),
    createQuoteMessage: async (request) => quoteMessage(message, request),
    createTextAtMessage: async (request) => textAtMessage(message, request),
    createCustomMessage: async (element) => customMessage(message, element),
  };
  const remote = Object.fromEntries(
    SERVICE_CALLS.map((name) => [
      name,
      (argument: unknown, operationID?: string) => call(name, argument, operationID),
    ]),
  ) as unknown as Pick<OpenImLibrary, (typeof SERVICE_CALLS)[number]>;

  return {
    ...local,
    ...remote,
    ...groups.calls,
    ...withUnsentMessages({ call, cancel: (id) => link.cancel(id), newId }, () => records),
    on(name, handler) {
      handlers.on(name, handler);
      link.setListened(true);
    },
    off(name, handler) {
      link.setListened(handlers.off(name, handler));
    },
    native: {
      searchConversation: (query, operationID) =>
        call("searchConversation", query, operationID) as Promise<{ conversationID: string }[]>,
      serviceLeadMs: () => clock.leadMs,
    },
  };
}
