import { useCallback, useMemo, useState } from "react";
import { Keyboard, ScrollView, View } from "react-native";
import { selectMessageTime } from "../../../core/i18n/messageTime";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { canBrowseCachedHistory } from "../../../core/session/chat/cachedHistory";
import { useLocale } from "../../i18n/LocaleContext";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useRowVisibility } from "../../ui/lists/rowVisibility";
import { ListSearchField, SearchListLayers } from "../../ui/lists/SearchPanes";
import { usePage } from "../../ui/lists/usePage";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { useToday } from "../../ui/page/useToday";
import { s } from "../../ui/theme/styles";
import { useOrganizationDirectory } from "../folders/OrganizationProvider";
import { OrganizationStatus } from "../folders/OrganizationStatus";
import { ChatList } from "./ChatList";
import type { ChatListView } from "./ChatListItem";
import { ChatsHomeState } from "./ChatsHomeState";
import { ChatsMenu } from "./ChatsMenu";
import { chatsActions } from "./chatsActions";
import { emptyChatList } from "./emptyChatList";
import { FilterTabs } from "./FilterTabs";
import { HomeHeader } from "./HomeHeader";
import { ListFooter } from "./ListFooter";
import { SelectionBar } from "./SelectionBar";
import { selectedConversations } from "./selectedConversations";
import { useChatPreparation } from "./useChatPreparation";
import { type ChatRows, useChatRows } from "./useChatRows";
import { useFolderHydration } from "./useFolderHydration";
import { useForegroundPrompt } from "./useForegroundPrompt";
import { useTidyHome } from "./useTidyHome";
import { useWallpaperWarmUp } from "./useWallpaperWarmUp";
import { VisibleChatReads } from "./VisibleChatReads";

export interface ChatsScreenProps {
  readonly bottomInset: number;
  readonly topInset: number;
}

const PAGE = 30;

/** The chats of the account: the first thing that a signed-in person sees. */
export function ChatsScreen({ bottomInset, topInset }: ChatsScreenProps) {
  const { session, snapshot, active, ready, openChat, push } = useProduct();
  const locale = useLocale();
  const { generation, phase, recoveryRevision } = snapshot;
  const [state] = useState(() => new ChatsHomeState());
  const home = useStore(state);
  const directory = useOrganizationDirectory();
  const chats = useChatRows(state, directory);
  const action = useAction();
  const prompt = useForegroundPrompt();
  const preparation = useChatPreparation();
  const [refreshes, setRefreshes] = useState(0);
  useWallpaperWarmUp(active);

  const pager = usePage(
    (cursor) => session.listConversations({ limit: PAGE, ...(cursor !== undefined && { cursor }) }),
    "cursor-only",
    `${generation}:${recoveryRevision}`,
    // Other tabs show the number of unread messages, too, and offer the chats to share something.
    ready && (active || snapshot.conversations.length === 0),
  );
  const hydration = useFolderHydration({
    folders: hydratedFolders(chats),
    findMissing: chats.findMissing,
    session,
    generation,
    // The first page may bring these chats, and would come after them: one chat would stand there alone.
    ready: ready && (pager.loaded || pager.error !== ""),
    active,
  });
  useTidyHome(state, chats, directory.organization, action.busy);

  const page = useLatest({ active, ready });
  const selected = useMemo(
    () => (home.selecting ? selectedConversations(home.selected, chats.shown, chats.index) : []),
    [home.selecting, home.selected, chats.shown, chats.index],
  );
  const actions = chatsActions({
    session,
    state,
    action,
    prompt,
    locale,
    page: () => page.current,
    selected,
  });
  // Not only while `active`: this page learns that it is in front again once the one above it has slid away.
  const pressRow = (conversation: ConversationSummary) => {
    const { openRow, selecting } = state.getSnapshot();
    if (openRow !== undefined) state.closeSwipe();
    else if (selecting) state.toggleSelected(conversation.id);
    else {
      preparation.prefetch.setVisible([]);
      Keyboard.dismiss();
      openChat(conversation);
    }
  };
  const prepareRow = (conversationId: string) => {
    const { openRow, selecting } = state.getSnapshot();
    if (!selecting && openRow === undefined) void preparation.prepare(conversationId);
  };
  const rowActions = useLatest({
    ...actions,
    openSwipe: state.openSwipe,
    closeSwipe: state.closeSwipe,
    prepareRow,
    pressRow,
  });
  const openTarget = useLatest((target: ConversationSummary["recipient"]) =>
    action.run(() => session.openConversation(target), openChat),
  );

  const { title, originalTitle } = directory;
  const { busy } = action;
  const { selecting, openRow } = home;
  const { isSearching, unreadCounts } = chats;
  const today = useToday();
  // Yesterday's messages show their date from midnight on.
  const timeOf = useMemo(() => selectMessageTime(locale.language), [locale.language, today]);
  const isBlocked = !active || busy;
  const view = useMemo<ChatListView>(
    () => ({
      title,
      originalTitle,
      selecting,
      selected: home.selected,
      openRow,
      hydrating: hydration.busy,
      unreadCounts,
      // Not `active`: a page behind another one can't be reached, and every row would be drawn anew for nothing.
      pressDisabled: !canBrowseCachedHistory(phase) || (selecting && (busy || !ready)),
      swipeDisabled: selecting || !ready || busy,
      targetsDisabled: !ready || busy || selecting,
      timeOf,
      actions: rowActions,
      openFolder: state.openFolder,
      openTarget: (target) => void openTarget.current(target),
    }),
    [
      title,
      originalTitle,
      selecting,
      home.selected,
      openRow,
      hydration.busy,
      unreadCounts,
      phase,
      ready,
      busy,
      timeOf,
      rowActions,
      state,
      openTarget,
    ],
  );

  const closeSwipe = useCallback(() => state.closeSwipe(), [state]);
  const visibility = useRowVisibility(!isSearching);
  const searchVisibility = useRowVisibility(isSearching);
  const refresh = async () => {
    hydration.retry();
    setRefreshes((count) => count + 1);
    await Promise.all([pager.refresh(), directory.store?.refresh(true)]);
  };
  const reading = useLatest({ refresh, retry: hydration.retry, more: pager.more });
  // The same elements until they look otherwise: the list would be drawn and measured again.
  const cannotPull = !ready || pager.busy;
  const refreshControl = useMemo(
    () => <PullToRefresh onRefresh={() => reading.current.refresh()} disabled={cannotPull} />,
    [reading, cannotPull],
  );
  const failed = hydration.failed.length;
  const canRetry = ready && !hydration.busy;
  const hasMore = chats.filter !== "folders" && pager.cursor !== undefined;
  const canLoad = ready && !pager.busy;
  const footer = useMemo(
    () => (
      <ListFooter
        {...{ failed, canRetry, hasMore, canLoad }}
        onRetry={() => reading.current.retry()}
        onLoad={() => void reading.current.more()}
      />
    ),
    [reading, failed, canRetry, hasMore, canLoad],
  );
  // Chats that have just come in are drawn a moment later: until then nothing is said to be missing.
  const isDrawn = session.snapshot.conversations === snapshot.conversations;
  const isEmpty = isDrawn && chats.shown.length === 0;
  const empty = isEmpty ? emptyChatList(chats, pager, locale) : undefined;
  const isReading = pager.busy || hydration.busy || snapshot.backgroundReadError !== undefined;
  return (
    <View style={s.screen}>
      <HomeHeader
        state={state}
        filter={chats.filter}
        openFolder={chats.openFolder}
        active={active}
        phase={phase}
        push={push}
        selecting={selecting}
        menuOpen={home.menuTop !== undefined}
        busy={busy}
        topInset={topInset}
        activity={preparation.activity}
        reading={isReading}
      />
      <ChatsMenu
        top={active ? home.menuTop : undefined}
        canReadAll={ready && !busy}
        onClose={state.closeMenu}
        onSelect={() => state.setSelecting(true)}
        onReadAll={actions.readAll}
      />
      <ListSearchField draft={state.search} placeholder="搜索聊天" />
      <FilterTabs filter={chats.filter} onSelect={state.showFilter} />
      <OrganizationStatus />
      <VisibleChatReads
        visibility={(isSearching ? searchVisibility : visibility).visibleKeys}
        rows={chats.shown}
        rowIndex={chats.index}
        lookup={directory.lookup}
        prefetch={preparation.prefetch}
        paused={selecting || busy}
        refresh={refreshes}
      />
      <Feedback
        error={action.error}
        notice={action.notice}
        success
        readError={pager.error}
        onRetry={() => void pager.refresh()}
        retryLabel="重新加载聊天"
        busy={pager.busy || busy}
      />
      <SearchListLayers
        searching={isSearching}
        hasMatches={chats.found !== undefined && chats.found.length > 0}
        renderEmpty={() => (
          <ScrollView refreshControl={refreshControl} keyboardShouldPersistTaps="handled">
            {pager.loaded || chats.filter === "folders" ? (
              <Empty title="没有找到聊天" detail="试试其他名称或已加载的消息。" />
            ) : null}
            {footer}
          </ScrollView>
        )}
        renderList={(isResult) => (
          <ChatList
            rows={isResult ? (chats.found ?? []) : chats.rows}
            filter={chats.filter}
            view={view}
            visibility={isResult ? searchVisibility : visibility}
            bottomInset={selecting ? 0 : bottomInset}
            refreshControl={refreshControl}
            footer={footer}
            empty={empty ? <Empty {...empty} /> : null}
            onDrag={closeSwipe}
          />
        )}
      />
      {selecting ? (
        <SelectionBar
          bottomInset={bottomInset}
          canRead={ready && !isBlocked && selected.some(({ unreadCount }) => unreadCount > 0)}
          canDelete={ready && !isBlocked && selected.length > 0}
          onRead={actions.readSelected}
          onDelete={actions.confirmDeleteSelected}
        />
      ) : null}
    </View>
  );
}

/** The folders whose chats the list needs: the open one, or those that are rows. */
function hydratedFolders({ openFolder, folderRows, found }: ChatRows) {
  if (openFolder) return [openFolder];
  if (!found) return folderRows;
  const end = found.findIndex(({ kind }) => kind !== "folder");
  const head = end === -1 ? found : found.slice(0, end);
  return head.flatMap((row) => (row.kind === "folder" ? [row.folder] : []));
}
