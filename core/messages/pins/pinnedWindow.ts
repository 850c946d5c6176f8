import type { SessionSnapshot } from "../../session/state/SessionSnapshot";
import type { ChatMessage } from "../chatMessage";
import { type HistoryRows, visitHistoryChanges } from "../history/historyLog";

interface MessageSource {
  readonly snapshot: SessionSnapshot;
  readonly locatedMessageRevision: number;
  messageById(
    conversationId: string,
    clientMsgId: string,
    sentAtMs?: number,
  ): ChatMessage | undefined;
}

/** Gives the messages of a window as the session shows them now: edited, revoked or gone. */
export function selectPinnedWindow(
  controller: MessageSource,
  items: readonly ChatMessage[],
): () => HistoryRows {
  const { generation } = controller.snapshot;
  const ids = new Set(items.map(({ clientMsgId }) => clientMsgId));
  const shown = new Map<string, ChatMessage | undefined>();
  let last: { readonly snapshot: SessionSnapshot; readonly located: number } | undefined;
  let result: HistoryRows = [];

  /** The messages to look up again; undefined means all. */
  const changedIds = (snapshot: SessionSnapshot, located: number): Set<string> | undefined => {
    const changed = new Set<string>();
    const visited = visitHistoryChanges(last?.snapshot.messages, snapshot.messages, (row) => {
      const isHere = row.conversationId === items[0]?.conversationId;
      if (isHere && ids.has(row.clientMsgId)) changed.add(row.clientMsgId);
    });
    const comparable = last?.located === located && sameVisibility(last.snapshot, snapshot);
    return visited && comparable ? changed : undefined;
  };

  return () => {
    const { snapshot, locatedMessageRevision: located } = controller;
    if (last?.snapshot === snapshot && last.located === located) return result;
    const changed = changedIds(snapshot, located);
    last = { snapshot, located };
    if (snapshot.generation !== generation) {
      shown.clear();
      if (result.length > 0) result = [];
      return result;
    }
    if (changed?.size === 0) return result;
    const next: ChatMessage[] = [];
    for (const { scopeKey, conversationId, clientMsgId, sentAtMs } of items) {
      if (scopeKey !== snapshot.scope?.scopeKey) continue;
      if (!changed || changed.has(clientMsgId)) {
        shown.set(clientMsgId, controller.messageById(conversationId, clientMsgId, sentAtMs));
      }
      const message = shown.get(clientMsgId);
      if (message) next.push(message);
    }
    const same = next.length === result.length && next.every((row, index) => row === result[index]);
    if (!same) result = next;
    return result;
  };
}

/** Changes of these can show or hide any message. */
function sameVisibility(a: SessionSnapshot, b: SessionSnapshot): boolean {
  return (
    a.generation === b.generation &&
    a.scope?.scopeKey === b.scope?.scopeKey &&
    a.messageDeletionRevision === b.messageDeletionRevision &&
    a.groupsRevision === b.groupsRevision &&
    a.recoveryRevision === b.recoveryRevision
  );
}
