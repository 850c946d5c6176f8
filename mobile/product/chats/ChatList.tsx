import { FlashList, type FlashListRef, type ListRenderItemInfo } from "@shopify/flash-list";
import { type ReactElement, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { RefreshControlProps } from "react-native";
import { useScrollDrags } from "../../../platform/scrollDrags";
import { type RowVisibilityBundle, VisibleKeyStore } from "../../ui/rowStores";
import { ChatListItem, type ChatListView } from "./ChatListItem";
import { type ChatListRow, chatRowKey } from "./chatListRows";

export interface ChatListProps {
  readonly rows: readonly ChatListRow[];
  /** What all rows draw with; another record draws them anew. */
  readonly view: ChatListView;
  readonly visibility: RowVisibilityBundle;
  /** False while the list waits behind a search. */
  readonly inFront: boolean;
  readonly bottomInset: number;
  readonly refreshControl: ReactElement<RefreshControlProps>;
  readonly footer: ReactElement | null;
  readonly empty: ReactElement | null;
  readonly onDrag: () => void;
}

const DRAW_DISTANCE = 480;
const STAY = { disabled: true };

export function ChatList({
  rows,
  view,
  visibility,
  inFront,
  bottomInset,
  refreshControl,
  footer,
  empty,
  onDrag,
}: ChatListProps) {
  const list = useRef<FlashListRef<ChatListRow>>(null);
  const drags = useScrollDrags(
    useCallback(() => list.current?.getScrollableNode(), []),
    true,
    { onDragBegin: onDrag, onDragEnd: ignore },
  );
  const { visibleKeys } = visibility;
  const firstRow = useFirstRow(rows);
  const renderItem = useCallback(
    ({ item, extraData }: ListRenderItemInfo<ChatListRow>) => (
      <ChatListItem
        row={item}
        firstRow={firstRow}
        view={extraData}
        visibleKeys={visibleKeys}
        inFront={inFront}
      />
    ),
    [firstRow, visibleKeys, inFront],
  );
  const contentStyle = useMemo(() => ({ paddingBottom: bottomInset + 12 }), [bottomInset]);
  return (
    <FlashList
      ref={list}
      data={rows}
      extraData={view}
      renderItem={renderItem}
      keyExtractor={chatRowKey}
      getItemType={typeOf}
      drawDistance={DRAW_DISTANCE}
      maintainVisibleContentPosition={STAY}
      viewabilityConfig={visibility.viewabilityConfig}
      onViewableItemsChanged={visibility.onViewableItemsChanged}
      keyboardShouldPersistTaps="handled"
      refreshControl={refreshControl}
      contentContainerStyle={contentStyle}
      ListFooterComponent={footer}
      ListEmptyComponent={empty}
      {...drags}
    />
  );
}

/** Tells rows whether they stand first. The list itself draws no row anew because it has moved. */
function useFirstRow([first]: readonly ChatListRow[]): VisibleKeyStore {
  const key = first && chatRowKey(first);
  const [store] = useState(() => new VisibleKeyStore());
  useLayoutEffect(() => store.update(key === undefined ? [] : [key]), [store, key]);
  return store;
}

const typeOf = ({ kind }: ChatListRow): string => kind;
const ignore = () => undefined;
