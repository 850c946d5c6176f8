import { useEffect, useEffectEvent } from "react";
import type { MessageReceptionReceipt } from "../../core/notifications/MessageReceptionGate";
import { announce } from "../../platform/announcing";
import { appState } from "../../platform/appState";
import { useLocale } from "../i18n/LocaleContext";
import { receivedNotificationMessage } from "../notifications/messages/notificationContext";
import type { ProductContextValue } from "../ui/page/contracts";
import { rowLabel } from "./list/rowLabel";

/** Of several that come at once, as after a lost connection. */
const MOST = 3;
const TOGETHER_MS = 100;

/** A screen reader says what others write in the open chat: notifications tell only of other chats. */
export function useSpokenArrivals(
  { active, messageReceptions, session, user }: ProductContextValue,
  conversationId: string,
  originalTitle: string,
): void {
  const locale = useLocale();
  const say = useEffectEvent((receipts: readonly MessageReceptionReceipt[]) => {
    for (const receipt of receipts) {
      const message = receivedNotificationMessage(session.snapshot.messages, receipt);
      const listener = { ownUserId: user.openImUserId, originalTitle, locale };
      if (message) announce(rowLabel(message, listener));
    }
  });
  useEffect(() => {
    if (!active) return undefined;
    let arrived: MessageReceptionReceipt[] = [];
    let timer: ReturnType<typeof setTimeout> | undefined;
    const hear = (receipt: MessageReceptionReceipt) => {
      if (receipt.conversationId !== conversationId || !appState.isActive()) return;
      if (arrived.length === 0) {
        timer = setTimeout(() => {
          say(arrived.slice(-MOST));
          arrived = [];
        }, TOGETHER_MS);
      }
      arrived.push(receipt);
    };
    const ends = [
      messageReceptions.subscribeLiveMessages(hear),
      messageReceptions.subscribeRecoveredMessages?.(hear),
    ];
    return () => {
      clearTimeout(timer);
      for (const end of ends) end?.();
    };
  }, [active, messageReceptions, conversationId]);
}
