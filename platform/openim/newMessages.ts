import { withoutQuote } from "../../core/openim/library/elements";
import type {
  OpenImAtUserInfo,
  OpenImCustomElem,
  OpenImMessage,
} from "../../core/openim/library/records";
import { MessageStatus, MessageType } from "../../core/openim/library/values";

/** What it takes to make a new message. */
export interface NewMessageOptions {
  ownUserID: string;
  newId(): string;
  now(): number;
}

type Element = Pick<OpenImMessage, "textElem" | "atTextElem" | "quoteElem" | "customElem">;

export function textMessage(options: NewMessageOptions, content: string): OpenImMessage {
  return newMessage(options, MessageType.TextMessage, { textElem: { content } });
}

export function quoteMessage(
  options: NewMessageOptions,
  { text, message }: { text: string; message: OpenImMessage },
): OpenImMessage {
  const quoteElem = { text, quoteMessage: withoutQuote(message) };
  return newMessage(options, MessageType.QuoteMessage, { quoteElem });
}

export function textAtMessage(
  options: NewMessageOptions,
  request: {
    text: string;
    atUserIDList: string[];
    atUsersInfo: OpenImAtUserInfo[];
    message?: OpenImMessage;
  },
): OpenImMessage {
  const { text, atUserIDList: atUserList, atUsersInfo, message } = request;
  const quote = message ? { quoteMessage: withoutQuote(message) } : undefined;
  const atTextElem = { text, atUserList, atUsersInfo, ...quote };
  return newMessage(options, MessageType.AtTextMessage, { atTextElem });
}

export function customMessage(
  options: NewMessageOptions,
  element: OpenImCustomElem,
): OpenImMessage {
  return newMessage(options, MessageType.CustomMessage, { customElem: { ...element } });
}

function newMessage(
  { ownUserID, newId, now }: NewMessageOptions,
  contentType: number,
  element: Element,
): OpenImMessage {
  return {
    clientMsgID: newId(),
    serverMsgID: "",
    sendID: ownUserID,
    recvID: "",
    groupID: "",
    sessionType: 0,
    senderNickname: "",
    sendTime: 0,
    createTime: now(),
    seq: 0,
    status: MessageStatus.Sending,
    isRead: false,
    contentType,
    ...element,
  };
}
