import { useMemo } from "react";
import type { ChatOrganizationLookup } from "../../../core/messages/chats/ChatOrganizationLookup";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { type HistoryPrefetcher, useVisibleHistoryPrefetch } from "../../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import { useProduct } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";
import { useOrganizationFriendNames } from "../folders/useOrganizationFriendNames";
import type { ChatListRow } from "./chatListRows";

export interface VisibleChatReadsProps {
  /** Of the list in front. */
  readonly visibility: VisibleKeyStore;
  readonly rows: readonly ChatListRow[];
  readonly rowIndex: { readonly get: (key: string) => number | undefined };
  readonly lookup: ChatOrganizationLookup | undefined;
  readonly prefetch: HistoryPrefetcher;
  readonly paused: boolean;
  /** Rises with every pull to refresh. */
  readonly refresh: number;
}

/** Reads ahead what the rows on the screen will need. Shows only that names could not be read. */
export function VisibleChatReads({
  visibility,
  rows,
  rowIndex,
  lookup,
  prefetch,
  paused,
  refresh,
}: VisibleChatReadsProps) {
  const { session, snapshot, active, ready } = useProduct();
  const { choose } = useLocale();
  const isReading = active && ready;
  const keys = useStore(visibility.keys, visibility.getSnapshot);
  const { chats, noted } = useMemo(
    () => readsOf(isReading ? shownRows(keys, rows, rowIndex) : [], lookup),
    [isReading, keys, rows, rowIndex, lookup],
  );
  useVisibleHistoryPrefetch(prefetch, chats, isReading && !paused);
  const { contactsRevision, recoveryRevision } = snapshot;
  const names = useOrganizationFriendNames(
    session,
    noted,
    isReading,
    [contactsRevision, recoveryRevision, refresh].join(":"),
  );
  if (!names.failed) return null;
  return (
    <>
      <Feedback
        inlineNotice={choose(
          "部分好友原名尚未核对；已清除备注的联系人暂用占位名称。",
          "Some original friend names are unverified. Contacts whose private names were cleared use a placeholder.",
        )}
      />
      <Action title="重新加载" secondary disabled={!ready} onPress={names.retry} />
    </>
  );
}

function shownRows(
  keys: ReadonlySet<string>,
  rows: readonly ChatListRow[],
  index: VisibleChatReadsProps["rowIndex"],
): ChatListRow[] {
  return [...keys]
    .flatMap((key) => index.get(key) ?? [])
    .sort((a, b) => a - b)
    .flatMap((position) => rows[position] ?? []);
}

function readsOf(rows: readonly ChatListRow[], lookup: ChatOrganizationLookup | undefined) {
  const chats: string[] = [];
  const noted: string[] = [];
  for (const row of rows) {
    if (row.kind === "folder") continue;
    if (row.kind === "conversation") chats.push(row.conversation.id);
    const target = row.kind === "conversation" ? row.conversation.recipient : row.target;
    if (target.kind === "user" && lookup?.noteLabel(target) !== undefined) noted.push(target.id);
  }
  return { chats, noted };
}
