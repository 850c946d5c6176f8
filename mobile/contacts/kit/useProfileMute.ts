import { useRef, useState } from "react";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../../core/messages/recipient";
import { bindSession } from "../../../core/social/workflows/sessionBinding";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";

/** Mutes the chat of a profile. The wanted state shows at once and goes back when the change fails. */
export function useProfileMute(
  target: ImRecipient,
  conversation: ConversationSummary | undefined,
  onError: (text: string) => void,
) {
  const { session, snapshot, ready } = useProduct();
  const { language } = useLocale();
  const targetKey = `${snapshot.generation}:${target.kind}:${target.id}`;
  const [wanted, setWanted] = useState<{ readonly targetKey: string; readonly value: boolean }>();
  const isBusy = useRef(false);

  const known = conversation?.notificationsMuted ?? false;
  const isWanted = wanted?.targetKey === targetKey;
  if (isWanted && wanted.value === known) setWanted(undefined);
  const muted = isWanted ? wanted.value : known;

  const toggle = async () => {
    if (!ready || isBusy.current) return;
    isBusy.current = true;
    const { isCurrent } = bindSession(session);
    setWanted({ targetKey, value: !muted });
    try {
      const { id } = conversation ?? (await session.openConversation(target));
      if (isCurrent()) {
        await session.setConversationOptions({ conversationId: id, notificationsMuted: !muted });
      }
    } catch (cause) {
      if (isCurrent()) {
        setWanted(undefined);
        onError(errorText(cause, language));
      }
    }
    isBusy.current = false;
  };
  return { muted, toggle };
}
