import type { OpenImMessage } from "./records";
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

/** A quoted message without the one that it quotes itself, so that answers don't grow and grow. */
export function withoutQuote(message: OpenImMessage): OpenImMessage {
  const { quoteElem, atTextElem, ...rest } = message;
  if (quoteElem) return { ...rest, quoteElem: { text: quoteElem.text } as typeof quoteElem };
  if (!atTextElem) return rest;
  const { quoteMessage: _, ...plain } = atTextElem;
  return { ...rest, atTextElem: plain };
}
