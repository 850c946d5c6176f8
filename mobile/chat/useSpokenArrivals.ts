import { useEffect, useRef } from "react";
import type { ChatMessage } from "../../core/messages/chatMessage";
import { announce } from "../../platform/announcing";
import { useLocale } from "../i18n/LocaleContext";
import { rowLabel } from "./list/rowLabel";

interface Chat {
  readonly ownUserId: string;
  readonly originalTitle: string;
  readonly active: boolean;
  /** When the newest message was sent that the list of chats knew as the chat was opened. */
  readonly knownThrough: number;
}

/** Of several that come at once, as after a lost connection. */
const MOST = 3;

/** A screen reader says what others write in the open chat: notifications tell only of other chats. */
export function useSpokenArrivals(messages: readonly ChatMessage[], chat: Chat): void {
  const { ownUserId, originalTitle, active } = chat;
  const locale = useLocale();
  const known = useRef(chat.knownThrough);
  useEffect(() => {
    const newest = messages.at(-1)?.sentAtMs ?? 0;
    if (newest <= known.current) return;
    const added: ChatMessage[] = [];
    for (let at = messages.length - 1; at >= 0; at -= 1) {
      const message = messages[at] as ChatMessage;
      if (message.sentAtMs <= known.current || added.length === MOST) break;
      const isWritten = message.kind !== "system" && message.kind !== "revoked";
      if (isWritten && message.senderId !== ownUserId) added.unshift(message);
    }
    known.current = newest;
    if (!active) return;
    for (const message of added) announce(rowLabel(message, { ownUserId, originalTitle, locale }));
  }, [messages, ownUserId, originalTitle, active, locale]);
}
