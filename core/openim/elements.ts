import { MessageType } from "./values";

export type OpenImElementField =
  "textElem" | "atTextElem" | "quoteElem" | "customElem" | "notificationElem";

/** The field of a message record that holds the content of its type. */
export function elementField(contentType: number): OpenImElementField | undefined {
  switch (contentType) {
    case MessageType.TextMessage:
      return "textElem";
    case MessageType.AtTextMessage:
      return "atTextElem";
    case MessageType.QuoteMessage:
      return "quoteElem";
    case MessageType.CustomMessage:
      return "customElem";
    default:
      return contentType >= 1000 ? "notificationElem" : undefined;
  }
}
