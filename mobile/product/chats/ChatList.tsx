import type { ListRenderItemInfo } from "@shopify/flash-list";
import { memo, type ReactElement, useCallback, useLayoutEffect, useMemo, useRef } from "react";
import { type RefreshControlProps, StyleSheet, View } from "react-native";
import { RowList, type RowListRef } from "../../../platform/RowList";
import { useScrollDrags } from "../../../platform/scrollDrags";
import type { RowVisibilityBundle } from "../../ui/lists/rowVisibility";
import { ChatListItem, type ChatListView } from "./ChatListItem";
import { type ChatListRow, chatRowKey } from "./chatListRows";

export interface ChatListProps {
  readonly rows: readonly ChatListRow[];
  /** Names what is listed; another choice begins at its top. */
  readonly filter: string;
  /** What all rows draw with; another record draws them anew. */
  readonly view: ChatListView;
  readonly visibility: RowVisibilityBundle;
  readonly bottomInset: number;
  readonly refreshControl: ReactElement<RefreshControlProps>;
  readonly footer: ReactElement | null;
  readonly empty: ReactElement | null;
  readonly onDrag: () => void;
}

const DRAW_DISTANCE = 480;
const STAY = { disabled: true };

export const ChatList = memo(function ChatList({
  rows,
  filter,
  view,
  visibility,
  bottomInset,
  refreshControl,
  footer,
  empty,
  onDrag,
}: ChatListProps) {
  const list = useRef<RowListRef<ChatListRow>>(null);
  const drags = useScrollDrags(
    useCallback(() => list.current?.getScrollableNode(), []),
    true,
    { onDragBegin: onDrag, onDragEnd: ignore },
  );
  // It tells that the rows are others.
  useLayoutEffect(() => {
    list.current?.scrollToOffset({ offset: 0, animated: false });
  }, [filter]);
  const { visibleKeys } = visibility;
  const renderItem = useCallback(
    ({ item, extraData }: ListRenderItemInfo<ChatListRow>) => (
      <ChatListItem row={item} view={extraData} visibleKeys={visibleKeys} />
    ),
    [visibleKeys],
  );
  const contentStyle = useMemo(() => ({ paddingBottom: bottomInset + 12 }), [bottomInset]);
  return (
    <View style={styles.frame}>
      <RowList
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
        style={styles.list}
      />
    </View>
  );
});

const typeOf = ({ kind }: ChatListRow): string => kind;
const ignore = () => undefined;

const styles = StyleSheet.create({
  frame: { flex: 1, overflow: "hidden" },
  // Hides the line above the first row: without one of its own, another first row would redraw both.
  list: { marginTop: -StyleSheet.hairlineWidth },
});
