import { useMemo } from "react";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import {
  ATTENTION_FOLDER_ID,
  type ChatListFilter,
  chatListFolderId,
  matchesChatListFilter,
} from "../../../core/messages/chats/chatListFilter";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import { selectChatRowPositions } from "../../../core/messages/chats/chatRowPositions";
import { selectConversationRows } from "../../../core/messages/chats/conversationRows";
import { selectFolderUnreadCounts } from "../../../core/messages/chats/folderUnreadCounts";
import { selectChatRowsWithFolders } from "../../../core/messages/chats/rowSelectors";
import type {
  ChatOrganizationFolder,
  ChatOrganizationTarget,
} from "../../../core/messages/organizationRecords";
import { selectMissingFolderTargets } from "../../../core/session/chat/missingFolderTargets";
import { createListSearch } from "../../../core/social/contacts/listSearch";
import { inKeptOrder } from "../../../lib/keptOrder";
import { useLocale } from "../../i18n/LocaleContext";
import { useSearchSnapshot } from "../../ui/lists/SearchPanes";
import { useProduct } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";
import type { useOrganizationDirectory } from "../folders/OrganizationProvider";
import { useCurrentTargets } from "../folders/useCurrentTargets";
import type { ChatsHomeState } from "./ChatsHomeState";
import { type ChatListRow, type ConversationRow, chatRowKey, chatRowText } from "./chatListRows";

const NO_FOLDERS: readonly ChatOrganizationFolder[] = [];

/**
 * The rows of the chat list. Each selector follows the changes of the list, so one changed chat costs one
 * row; they are made anew only when what they depend on is another.
 */
export function useChatRows(
  state: ChatsHomeState,
  directory: ReturnType<typeof useOrganizationDirectory>,
) {
  const { session, snapshot } = useProduct();
  const { generation, conversations, leftGroupIds } = snapshot;
  const { organization, lookup } = directory;
  const filter = useStore(state, () => state.getSnapshot().filter);
  const selecting = useStore(state, () => state.getSnapshot().selecting);
  const hiddenFriends = useHiddenFriends();
  const folders = useFolderChoice(organization?.folders, filter, hiddenFriends);

  // Each session has its own lists.
  const own = useMemo(
    () => ({
      unread: selectFolderUnreadCounts(),
      position: selectChatRowPositions(chatRowKey),
    }),
    [session, generation],
  );
  // Each session has its own lists.
  const findMissing = useMemo(
    () =>
      selectMissingFolderTargets(lookup?.checkedTargetKey.bind(lookup) ?? organizationTargetKey),
    [session, generation, lookup],
  );
  // Each session has its own lists.
  const selectRows = useMemo(
    () =>
      selectConversationRows((conversation): ConversationRow | undefined => {
        const { recipient } = conversation;
        const isHidden = recipient.kind === "user" && hiddenFriends.has(recipient.id);
        const isListed = !isHidden && matchesChatListFilter(filter, conversation, lookup);
        return isListed ? { kind: "conversation", conversation } : undefined;
      }),
    [session, generation, hiddenFriends, filter, lookup],
  );

  const missing = folders.open
    ? findMissing(folders.open.targets, conversations, leftGroupIds)
    : undefined;
  const frame = useMemo(
    () => selectChatRowsWithFolders<ConversationRow>(folders.rows, missing),
    [folders.rows, missing],
  );
  const newestFirst = frame(selectRows(conversations));
  const seen = useMemo(() => (selecting ? new Set<string>() : undefined), [selecting, filter]);
  const rows = useMemo(
    () => (seen ? inKeptOrder(newestFirst, seen, chatRowKey) : newestFirst),
    [newestFirst, seen],
  );
  const found = useChatSearch(state, rows, directory);
  const isSearching = found !== undefined;
  const shown = found ?? rows;
  const foundIndex = useMemo(
    () => found && new Map(found.map((row, position) => [chatRowKey(row), position])),
    [found],
  );
  return {
    filter,
    knowsFolders: organization !== undefined,
    openFolder: folders.open,
    folderRows: folders.rows,
    hasNoFavourites:
      filter === "attention" && organization !== undefined && !folders.open?.targets.length,
    rows,
    found,
    isSearching,
    shown,
    index: foundIndex ?? own.position(rows),
    unreadCounts: own.unread(folders.rows, conversations, lookup),
    findMissing: findMissing as (
      targets: readonly ChatOrganizationTarget[],
      conversations: readonly ConversationSummary[],
      left?: ReadonlySet<string>,
    ) => readonly ChatOrganizationTarget[],
  };
}

export type ChatRows = ReturnType<typeof useChatRows>;

/**
 * Those who were deleted, and those whose chat was cleared: they are found among the contacts. Nothing but its row
 * leads to the chat of a group.
 */
function useHiddenFriends(): ReadonlySet<string> {
  const { snapshot, deletedFriends } = useProduct();
  const cleared = snapshot.conversations.flatMap(({ recipient, historyCleared }) =>
    historyCleared && recipient.kind === "user" ? recipient.id : [],
  );
  // As a text, so that new messages make no new list.
  const key = JSON.stringify(cleared.sort());
  return useMemo(() => new Set([...deletedFriends, ...JSON.parse(key)]), [deletedFriends, key]);
}

/** The folder that is open, and the folders that are rows themselves. */
function useFolderChoice(
  saved: readonly ChatOrganizationFolder[] | undefined,
  filter: ChatListFilter,
  hiddenFriends: ReadonlySet<string>,
) {
  const currentTargets = useCurrentTargets(hiddenFriends);
  return useMemo(() => {
    const all = saved?.map((folder) => {
      const targets = currentTargets(folder.targets);
      return targets === folder.targets ? folder : { ...folder, targets: [...targets] };
    });
    const openId = chatListFolderId(filter);
    const isListed = filter === "all" || filter === "folders";
    return {
      open: all?.find(({ id }) => id === openId),
      rows: (isListed && all?.filter(({ id }) => id !== ATTENTION_FOLDER_ID)) || NO_FOLDERS,
    };
  }, [saved, filter, currentTargets]);
}

/** The rows that fit the typed text; undefined while no text is typed. */
function useChatSearch(
  { search }: ChatsHomeState,
  rows: readonly ChatListRow[],
  { title, originalTitle }: ReturnType<typeof useOrganizationDirectory>,
): readonly ChatListRow[] | undefined {
  const { session, snapshot } = useProduct();
  const { language } = useLocale();
  const { generation } = snapshot;
  // Texts are kept as long as they hold.
  const texts = useMemo(
    () => new WeakMap<ChatListRow, string>(),
    [session, generation, title, originalTitle, language],
  );
  const select = useMemo(
    () =>
      createListSearch(rows, (row) => chatRowText(row, { title, originalTitle }, language), texts),
    [rows, title, originalTitle, language, texts],
  );
  return useSearchSnapshot(search, select);
}
