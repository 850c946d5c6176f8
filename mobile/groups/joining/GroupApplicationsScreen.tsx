import { useEffect, useMemo, useRef, useState } from "react";
import { View } from "react-native";
import { selectPageRows } from "../../../core/kernel/PageIndex";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import { canManageGroup } from "../../../core/social/groupPermissions";
import { readSettled } from "../../../core/social/groupReadRaces";
import { groupApplicationKey } from "../../../core/social/workflows/GroupAdmissionDrafts";
import { RowList, type RowListRef } from "../../../platform/RowList";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { PullToRefresh } from "../../ui/lists/refresh";
import { usePage } from "../../ui/lists/usePage";
import { useProduct } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";
import { Row } from "../../ui/Row";
import { RowsPlaceholder } from "../../ui/RowsPlaceholder";
import { SegmentedControl } from "../../ui/SegmentedControl";
import { s } from "../../ui/theme/styles";
import { nativeGroupApplicationSnapshots } from "../workflow/NativeGroupApplicationSnapshots";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";
import { WorkflowReadState } from "./AdmissionNotices";
import { ApplicationListRow } from "./ApplicationListRow";

export interface GroupApplicationsScreenProps {
  /** The requests to join one group, or the person's own to all groups. */
  readonly direction: "incoming" | "outgoing";
  readonly groupId?: string | undefined;
}

type Filter = "pending" | "all";

const PAGE = 30;

export function GroupApplicationsScreen({ direction, groupId }: GroupApplicationsScreenProps) {
  const { active, ready, push, back } = useProduct();
  const { choose } = useLocale();
  const isIncoming = direction === "incoming";
  const workflow = useNativeGroupWorkflow(groupId ?? "");
  const { details, loading, readError, admission, touch } = workflow;
  const isManager = details !== undefined && !readError && canManageGroup(details);
  const authorized = ready && active && (!isIncoming || isManager);
  const [filter, setFilter] = useState<Filter>("pending");
  const page = useApplicationPages(direction, groupId, filter, authorized);
  const rows = useFreshRows(page.items, filter);
  const list = useRef<RowListRef<GroupApplication>>(null);
  const place = useKeptOffset(list, active && authorized);

  const open = useLatest((application: GroupApplication) => {
    admission.get(application.groupId).review = application;
    touch();
    push({
      kind: "group-application",
      groupId: application.groupId,
      applicantUserId: application.applicant.userId,
    });
  });
  const changeFilter = (wanted: Filter) => {
    if (!active || page.busy) return;
    place.forget();
    list.current?.scrollToOffset({ offset: 0, animated: false });
    setFilter(wanted);
  };

  const isHidden = isIncoming && active && ready && !isManager;
  const review = isIncoming && groupId !== undefined ? admission.get(groupId).review : undefined;
  const retry = () => void page.refresh();
  return (
    <View style={s.screen}>
      <Header
        title={
          isIncoming
            ? choose("入群申请", "Join Requests")
            : choose("我的入群申请", "My Join Requests")
        }
        literalTitle
        back={back}
      />
      <SegmentedControl
        value={filter}
        options={[
          { value: "pending", label: choose("待审核", "Pending") },
          { value: "all", label: choose("全部", "All") },
        ]}
        disabled={page.busy}
        onChange={changeFilter}
      />
      {isIncoming ? <WorkflowReadState workflow={workflow} /> : null}
      {page.error ? (
        <>
          <Feedback readError={page.error} busy={page.busy} onRetry={retry} retryLabel="重新加载" />
          <Action
            title={choose("重新加载申请", "Reload Requests")}
            secondary
            disabled={!authorized || page.busy}
            onPress={retry}
          />
        </>
      ) : null}
      <RowList
        ref={list}
        data={isHidden ? [] : rows}
        keyExtractor={groupApplicationKey}
        renderItem={({ item, index }) => (
          <ApplicationListRow
            item={item}
            incoming={isIncoming}
            divider={index > 0}
            authorized={authorized}
            offset={new Date(item.requestedAtMs).getTimezoneOffset()}
            open={open}
          />
        )}
        extraData={authorized}
        scrollEventThrottle={32}
        onScroll={({ nativeEvent }) => place.scrolled(nativeEvent.contentOffset.y)}
        refreshControl={
          <PullToRefresh
            onRefresh={() => {
              place.forget();
              return page.refresh();
            }}
            disabled={!authorized || page.busy}
          />
        }
        contentContainerStyle={s.listContent}
        ListHeaderComponent={
          <>
            {page.isOutdated ? (
              <Feedback
                inlineNotice={choose("申请可能已有更新。", "Requests may have changed.")}
                busy={page.busy}
                onRetry={authorized ? retry : undefined}
              />
            ) : null}
            {review ? (
              <Row
                title={choose("查看上次审核", "View Previous Review")}
                literalTitle
                disabled={!active}
                onPress={() =>
                  push({
                    kind: "group-application",
                    groupId: review.groupId,
                    applicantUserId: review.applicant.userId,
                  })
                }
              />
            ) : null}
          </>
        }
        ListEmptyComponent={
          isHidden ? (
            loading ? null : (
              <Empty
                icon="user-plus"
                title={choose("当前不能查看申请", "Requests Unavailable")}
                detail={choose(
                  "需要此群当前的群主或管理员权限；可查群资料不代表可查看申请。",
                  "You must currently be the owner or an administrator. Viewing a group profile does not grant access to requests.",
                )}
              />
            )
          ) : page.loaded && !page.busy ? (
            <Empty
              icon="user-plus"
              title={
                filter === "pending"
                  ? choose("暂无待审核申请", "No Pending Requests")
                  : choose("暂无入群申请", "No Join Requests")
              }
              detail={
                page.cursor === undefined
                  ? undefined
                  : choose(
                      "本页没有符合条件的申请，仍可继续加载。",
                      "No matching requests on these pages. You can still load more.",
                    )
              }
            />
          ) : page.loaded || page.error ? null : (
            <RowsPlaceholder />
          )
        }
        ListFooterComponent={
          authorized && page.cursor !== undefined ? (
            <Action
              title={choose("加载更多申请", "Load More Requests")}
              secondary
              disabled={page.busy}
              onPress={() => void page.more()}
            />
          ) : null
        }
      />
    </View>
  );
}

/** The requests as the server lists them. They are kept while other pages lie over this one. */
function useApplicationPages(
  direction: "incoming" | "outgoing",
  groupId: string | undefined,
  filter: Filter,
  authorized: boolean,
) {
  const { session, snapshot } = useProduct();
  const { scope, generation, groupsRevision } = snapshot;
  const [readAt, setReadAt] = useState(groupsRevision);
  const page = usePage<GroupApplication>(
    async (cursor) => {
      const read = await readSettled(() =>
        session.listGroupApplications({
          direction,
          limit: PAGE,
          ...(groupId !== undefined && { groupId }),
          ...(filter === "pending" && { status: filter }),
          ...(cursor !== undefined && { cursor }),
        }),
      );
      setReadAt(session.snapshot.groupsRevision);
      return read;
    },
    groupApplicationKey,
    JSON.stringify([scope?.scopeKey ?? null, generation, direction, groupId ?? null, filter]),
    authorized,
  );
  return { ...page, isOutdated: page.loaded && readAt !== groupsRevision };
}

/** Each request as it was seen last: one that was answered meanwhile is no longer pending. */
function useFreshRows(items: readonly GroupApplication[], filter: Filter) {
  const { admission } = useNativeGroupWorkflow("");
  const known = nativeGroupApplicationSnapshots(admission);
  const seen = useRef<readonly GroupApplication[]>([]);
  // Before the rows are chosen, so that they are chosen with it.
  if (seen.current !== items) {
    known.rememberPage(seen.current, items);
    seen.current = items;
  }
  const { revision } = known;
  // Another answer or another filter begins anew.
  const select = useMemo(
    () =>
      selectPageRows((item: GroupApplication) => {
        const fresh = known.resolve(item);
        return filter === "all" || fresh.status === "pending" ? fresh : undefined;
      }),
    [known, revision, filter],
  );
  return select(items);
}

/** Where the list was, for when the page comes back. */
function useKeptOffset(
  list: React.RefObject<RowListRef<GroupApplication> | null>,
  isShown: boolean,
) {
  const offset = useRef(0);
  useEffect(() => {
    if (!isShown) return undefined;
    const frame = requestAnimationFrame(() =>
      list.current?.scrollToOffset({ offset: offset.current, animated: false }),
    );
    return () => cancelAnimationFrame(frame);
  }, [list, isShown]);
  return {
    scrolled: (y: number) => {
      if (isShown) offset.current = y;
    },
    forget: () => {
      offset.current = 0;
    },
  };
}
