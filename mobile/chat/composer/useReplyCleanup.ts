import { useEffect } from "react";
import { type ChatMessage, createReplyReference } from "../../../core/messages/chatMessage";
import { sameReplyReference } from "../../../core/messages/replyReference";
import { useStore } from "../../ui/page/useStore";
import { findMessageNearTime } from "../state/messageActionRules";
import { canBeQuoted, type NativeDraftStore } from "../state/NativeDraftStore";

/**
 * Keeps the draft's reply true to its message: a reply to one that was taken back is a reply to nothing, and
 * the old text of an edited one would be refused.
 */
export function useReplyCleanup(drafts: NativeDraftStore, shown: readonly ChatMessage[]): void {
  const reply = useStore(drafts, () => drafts.getSnapshot().reply);
  const source =
    reply &&
    findMessageNearTime(
      shown,
      reply.sentAtMs,
      ({ clientMsgId }) => clientMsgId === reply.clientMsgId,
    );
  useEffect(() => {
    if (!reply || !source) return;
    if (source.kind === "revoked") drafts.setReply(undefined);
    if (reply.state !== "available" || !canBeQuoted(source)) return;
    const quote = createReplyReference(source);
    if (!sameReplyReference(reply, quote)) drafts.setReply(quote);
  }, [drafts, reply, source]);
}
