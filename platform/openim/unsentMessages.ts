import type { OpenImFindResult, OpenImHistoryPage } from "../../core/openim/library/calls";
import { OpenIMApiError, type OpenImLibrary } from "../../core/openim/library/library";
import type { OpenImMessage } from "../../core/openim/library/records";
import { MessageStatus, OpenImErrorCode, SessionType } from "../../core/openim/library/values";
import type { OpenImRemoteCallName } from "../../core/openim/library/wire";
import { SerialQueue } from "../../lib/serialQueue";
import type { DeviceRecords } from "./DeviceRecords";

/** The calls to the service. */
export interface ServiceCalls {
  call(name: OpenImRemoteCallName, argument: unknown, operationID?: string): Promise<unknown>;
  /** Ends a call that still waits; it never goes out again. */
  cancel(operationID: string): void;
  newId(): string;
}

const UNKNOWN_OUTCOMES: ReadonlySet<number> = new Set([
  OpenImErrorCode.NetworkError,
  OpenImErrorCode.NetworkTimeout,
  OpenImErrorCode.SdkInternal,
]);

/**
 * The calls in which own unsent messages take part. The service never saw those messages, so the
 * device keeps them and lays them over what the service answers.
 */
export function withUnsentMessages(
  { call, cancel, newId }: ServiceCalls,
  recordsOf: () => DeviceRecords | undefined,
): Pick<
  OpenImLibrary,
  "sendMessage" | "discardMessages" | "findMessageList" | "getAdvancedHistoryMessageList"
> {
  /** The operation that is sending a message, by the message's id. */
  const sending = new Map<string, string>();
  /** By the other side. */
  const queues = new Map<string, SerialQueue>();
  return {
    async sendMessage({ permission, ...request }, operationID = newId()) {
      const { message, recvID, groupID } = request;
      const id = message.clientMsgID;
      const records = recordsOf();
      const sessionType = groupID ? SessionType.Group : SessionType.Single;
      const unsent = { ...message, recvID, groupID, sessionType, status: MessageStatus.Sending };
      records?.put(unsent);
      sending.set(id, operationID);
      const isWanted = () => sending.get(id) === operationID;
      const queue = queues.get(recvID || groupID) ?? new SerialQueue();
      queues.set(recvID || groupID, queue);
      try {
        // No message overtakes another whose permission takes longer.
        await queue.run(() => permission);
        if (!isWanted()) {
          throw new OpenIMApiError(OpenImErrorCode.NetworkError, "Cancelled", operationID);
        }
        const sent = (await call("sendMessage", request, operationID)) as OpenImMessage;
        records?.remove(id);
        return sent;
      } catch (error) {
        const isUnknown = error instanceof OpenIMApiError && UNKNOWN_OUTCOMES.has(error.code);
        if (!isUnknown && isWanted()) records?.put({ ...unsent, status: MessageStatus.Failed });
        throw error;
      } finally {
        if (isWanted()) sending.delete(id);
      }
    },

    async discardMessages({ conversationID, clientMsgIDList }) {
      const records = recordsOf();
      const ids = clientMsgIDList ?? records?.messages(conversationID).map((m) => m.clientMsgID);
      for (const id of ids ?? []) {
        records?.remove(id);
        const operationID = sending.get(id);
        sending.delete(id);
        if (operationID !== undefined) cancel(operationID);
      }
      return undefined;
    },

    async findMessageList(lookups, operationID) {
      const found = (await call("findMessageList", lookups, operationID)) as OpenImFindResult;
      const records = recordsOf();
      const items = new Map(
        (found.findResultItems ?? []).map((item) => [item.conversationID, item]),
      );
      for (const { conversationID, clientMsgIDList } of lookups) {
        const known = items.get(conversationID)?.messageList ?? [];
        const unsent = (records?.messages(conversationID) ?? []).filter(
          ({ clientMsgID }) =>
            clientMsgIDList.includes(clientMsgID) &&
            !known.some((message) => message.clientMsgID === clientMsgID),
        );
        if (unsent.length === 0) continue;
        const messageList = [...known, ...unsent];
        const messageCount = messageList.length;
        items.set(conversationID, { conversationID, messageCount, messageList });
      }
      const findResultItems = [...items.values()];
      const totalCount = findResultItems.reduce((sum, item) => sum + item.messageCount, 0);
      return { totalCount, findResultItems: totalCount > 0 ? findResultItems : null };
    },

    async getAdvancedHistoryMessageList(request, operationID) {
      const { conversationID, count } = request;
      const records = recordsOf();
      const [page] = await Promise.all([
        call("getAdvancedHistoryMessageList", request, operationID) as Promise<OpenImHistoryPage>,
        forgetArrived(call, records, conversationID),
      ]);
      const unsent = records?.messages(conversationID) ?? [];
      const from = page.isEnd ? 0 : (page.messageList[0]?.sendTime ?? 0);
      const to = page.startTime ?? Number.POSITIVE_INFINITY;
      const here = unsent.filter(({ createTime }) => createTime > from && createTime <= to);
      if (here.length === 0) return page;
      // The oldest row of a page names the next one, so it has to be one that the service knows.
      const shown = here.slice(Math.max(0, here.length - count + 1));
      const rows = [...page.messageList, ...shown].sort((a, b) => timeOf(a) - timeOf(b));
      let start = Math.max(0, rows.length - count);
      while (start > 0 && rows[start]?.status !== MessageStatus.Succeed) start += 1;
      return { ...page, messageList: rows.slice(start), isEnd: page.isEnd && start === 0 };
    },
  };
}

/** A message may have arrived although its answer did not, or not yet. */
async function forgetArrived(
  call: ServiceCalls["call"],
  records: DeviceRecords | undefined,
  conversationID: string,
): Promise<void> {
  const clientMsgIDList = records?.messages(conversationID).map(({ clientMsgID }) => clientMsgID);
  if (!clientMsgIDList?.length) return;
  const lookup = [{ conversationID, clientMsgIDList }];
  const { findResultItems } = (await call("findMessageList", lookup)) as OpenImFindResult;
  for (const { clientMsgID } of findResultItems?.[0]?.messageList ?? []) {
    records?.remove(clientMsgID);
  }
}

function timeOf({ sendTime, createTime }: OpenImMessage): number {
  return sendTime || createTime;
}
