import type { ListRenderItemInfo } from "@shopify/flash-list";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { View } from "react-native";
import { selectPageRows } from "../../core/kernel/PageIndex";
import type {
  FriendApplication,
  RespondFriendApplicationInput,
} from "../../core/social/contacts/contacts";
import { RowList, type RowListRef } from "../../platform/RowList";
import { useScrollDrags } from "../../platform/scrollDrags";
import { Empty } from "../ui/Empty";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { PullToRefresh } from "../ui/lists/refresh";
import { useRowVisibility } from "../ui/lists/rowVisibility";
import { useKeptPages } from "../ui/lists/useKeptPages";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { useLatest } from "../ui/page/useLatest";
import { RowsPlaceholder } from "../ui/RowsPlaceholder";
import { SegmentedControl } from "../ui/SegmentedControl";
import { s } from "../ui/theme/styles";
import {
  dismissKeyOf,
  type FriendRequestActions,
  FriendRequestRow,
  type RequestDirection,
} from "./FriendRequestRow";
import { More } from "./kit/More";

const PAGE = 30;
const DIRECTIONS = [
  { value: "incoming", label: "收到的申请" },
  { value: "outgoing", label: "发出的申请" },
] as const;

/** Who wants to be a friend, and whom the account has asked. */
export function FriendRequestsScreen() {
  const { session, snapshot, active, ready, back, dismissFriendRequest, unmarkDeletedFriend } =
    useProduct();
  const { generation, contactsRevision, recoveryRevision } = snapshot;
  const [direction, setDirection] = useState<RequestDirection>("incoming");
  const [openRow, setOpenRow] = useState<string>();
  const action = useAction();
  const page = useKeptPages({
    load: (cursor: string | undefined) =>
      session.listFriendApplications({
        direction,
        limit: PAGE,
        ...(cursor !== undefined && { cursor }),
      }),
    keyOf,
    list: `${generation}:${direction}`,
    revision: ready && active ? `${contactsRevision}:${recoveryRevision}` : undefined,
  });
  const rows = useListedRequests(page.items, direction);
  const { visibleKeys, ...visibility } = useRowVisibility();

  // Another list, page or login closes the open row.
  useEffect(() => {
    setOpenRow(undefined);
  }, [direction, active, generation]);
  const list = useRef<RowListRef<FriendApplication>>(null);
  const drags = useScrollDrags(
    useCallback(() => list.current?.getScrollableNode(), []),
    true,
    { onDragBegin: () => setOpenRow(undefined), onDragEnd: () => undefined },
  );

  const respond = (
    { from, createdAtMs }: FriendApplication,
    decision: RespondFriendApplicationInput["decision"],
  ) => {
    setOpenRow(undefined);
    void action.run(
      () => session.respondFriendApplication({ fromUserId: from.userId, decision }, createdAtMs),
      () => {
        if (decision === "accept") unmarkDeletedFriend(from.userId);
        action.setNotice(decision === "accept" ? "已接受好友申请。" : "已拒绝好友申请。");
      },
    );
  };
  const actions = useLatest<FriendRequestActions>({
    open: setOpenRow,
    close: (rowKey) => setOpenRow((open) => (open === rowKey ? undefined : open)),
    dismiss: (dismissKey) => {
      setOpenRow(undefined);
      dismissFriendRequest(dismissKey);
    },
    respond,
  });

  const { busy } = action;
  const swipeDisabled = !active || busy;
  const actionsDisabled = !ready || busy || page.error !== "";
  const renderItem = ({ item, index }: ListRenderItemInfo<FriendApplication>) => {
    const rowKey = keyOf(item);
    // An answer given a moment ago counts before the list has been read again.
    const answered =
      direction === "incoming" ? session.incomingFriendApplicationStatus(item) : undefined;
    return (
      <FriendRequestRow
        item={item}
        rowKey={rowKey}
        open={openRow === rowKey}
        direction={direction}
        resolvedStatus={answered ?? item.status}
        active={active}
        swipeDisabled={swipeDisabled}
        actionsDisabled={actionsDisabled}
        divider={index > 0}
        visibleKeys={visibleKeys}
        actions={actions}
      />
    );
  };
  return (
    <View style={s.screen}>
      <Header title="新的朋友" back={back} />
      <SegmentedControl value={direction} options={DIRECTIONS} onChange={setDirection} />
      <Feedback
        error={action.error}
        notice={action.notice}
        readError={page.error}
        onRetry={page.refresh}
        busy={page.busy || busy}
      />
      <RowList
        ref={list}
        data={rows}
        keyExtractor={keyOf}
        renderItem={renderItem}
        {...visibility}
        refreshControl={<PullToRefresh onRefresh={page.refresh} disabled={!ready || !active} />}
        contentContainerStyle={s.listContent}
        ListEmptyComponent={
          page.loaded ? (
            <Empty title="暂无好友申请" icon="user-plus" />
          ) : page.error ? null : (
            <RowsPlaceholder />
          )
        }
        ListFooterComponent={
          <More cursor={page.cursor} busy={page.growing || !ready} onPress={page.more} />
        }
        {...drags}
      />
    </View>
  );
}

const keyOf = ({ from, to }: FriendApplication): string => `${from.userId}:${to.userId}`;

/** Without the requests that the person has taken off the list. */
function useListedRequests(
  items: readonly FriendApplication[],
  direction: RequestDirection,
): readonly FriendApplication[] {
  const { dismissedFriendRequests: dismissed } = useProduct();
  const select = useMemo(
    () =>
      selectPageRows((item: FriendApplication) =>
        dismissed.has(dismissKeyOf(direction, item)) ? undefined : item,
      ),
    [direction, dismissed],
  );
  return dismissed.size > 0 ? select(items) : items;
}
