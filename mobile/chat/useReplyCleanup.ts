import { useEffect, useSyncExternalStore } from "react";
import type { ChatMessage } from "../../core/index";
import { findMessageNearTime } from "./messageActionRules";
import type { NativeDraftStore } from "./NativeDraftStore";

/** A reply to a message that was taken back is a reply to nothing. */
export function useReplyCleanup(drafts: NativeDraftStore, shown: readonly ChatMessage[]): void {
  const current = () => drafts.getSnapshot().reply;
  const reply = useSyncExternalStore(drafts.subscribe, current, current);
  const source =
    reply &&
    findMessageNearTime(
      shown,
      reply.sentAtMs,
      ({ clientMsgId }) => clientMsgId === reply.clientMsgId,
    );
  const isRevoked = source?.kind === "revoked";
  useEffect(() => {
    if (isRevoked) drafts.setReply(undefined);
  }, [drafts, isRevoked]);
}
