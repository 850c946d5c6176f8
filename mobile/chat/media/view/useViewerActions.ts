import { useRef } from "react";
import { bilingual } from "../../../../core/i18n/localizedText";
import type { ConversationSummary } from "../../../../core/messages/chats/ConversationSummary";
import type { ForwardResult } from "../../../../core/session/forwarding";
import { useLocale } from "../../../i18n/LocaleContext";
import { useChatPage } from "../../../ui/page/productContext";
import type { useAction } from "../../../ui/page/useAction";
import { downloadAndShareFile, saveImageToDevice } from "../privateFiles";
import { forwardTrouble } from "./forwardTexts";
import type { MediaViewerProps } from "./MediaViewer";

/** What a person can do with the message that the viewer shows. */
export function useViewerActions(
  { message, close, onDelete, onForwarded }: MediaViewerProps,
  { run, setNotice, setError }: ReturnType<typeof useAction>,
) {
  const { api, session, snapshot, openChat } = useChatPage();
  const { language } = useLocale();
  const leaving = useRef(false);
  /** The system asks the person where to, which sends the app to the back. */
  async function handOver<Result>(task: () => Promise<Result>): Promise<Result> {
    leaving.current = true;
    try {
      return await task();
    } finally {
      leaving.current = false;
    }
  }
  return {
    /** A question of the system may lie in front of the app. */
    isHandingOver: () => leaving.current,

    save(uri: string) {
      const task = (signal: AbortSignal) => handOver(() => saveImageToDevice(uri, signal));
      void run(task, (isSaved) => {
        if (isSaved) setNotice(bilingual("已保存到本机。", "Saved to device."));
      });
    },

    exportFile() {
      if (message.kind !== "attachment") return;
      const { mediaId, fileName, byteLength } = message.attachment;
      void run(async (left) => {
        // It takes a while, and comes also when the viewer was left meanwhile.
        const signal = session.signal ?? left;
        const { url } = await api.getPrivateAttachmentAccess(mediaId, "original", signal);
        const scopeKey = snapshot.scope?.scopeKey ?? "";
        await handOver(() => downloadAndShareFile(url, fileName, byteLength, signal, scopeKey));
      });
    },

    remove() {
      if (onDelete) {
        close();
        onDelete(message);
        return;
      }
      const { conversationId, clientMsgId } = message;
      const current = session.messageById(conversationId, clientMsgId) ?? message;
      void run(() => session.deleteMessage(current), close);
    },

    forwarded(target: ConversationSummary | undefined, title: string, result: ForwardResult) {
      if (onForwarded) {
        if (target) close();
        onForwarded(target, title, result);
        return;
      }
      const { sent } = result;
      const trouble = forwardTrouble(result, title, language);
      if (trouble) setError(trouble);
      if (trouble || sent === 0) return;
      if (!target || target.id === message.conversationId) {
        setNotice(
          bilingual("已转发 {value0} 条消息。", "Forwarded {value0} messages.", { value0: sent }),
        );
      } else {
        close();
        openChat(target);
      }
    },
  };
}
