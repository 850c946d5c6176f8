import { useState } from "react";
import { View } from "react-native";
import { bilingual } from "../../core/i18n/localizedText";
import type { Contact } from "../../core/social/contacts/contacts";
import { RowList } from "../../platform/RowList";
import { useDirectoryAction } from "../groups/useDirectoryAction";
import { Empty } from "../ui/Empty";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { PullToRefresh } from "../ui/lists/refresh";
import { useRowVisibility } from "../ui/lists/rowVisibility";
import { usePage } from "../ui/lists/usePage";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { RowsPlaceholder } from "../ui/RowsPlaceholder";
import { s } from "../ui/theme/styles";
import { BlockedUserRow } from "./BlockedUserRow";
import { More } from "./kit/More";

const PAGE = 30;

const NOT_CONFIRMED = bilingual(
  "关系更新尚未确认，请重新加载后再检查。",
  "The relationship update is not confirmed. Reload and check again.",
);

/** Everybody whom the person has blocked on this server, with the way back. */
export function BlockedScreen() {
  const { api, session, snapshot, ready, active, back } = useProduct();
  const action = useAction();
  const [checking, setChecking] = useState<ReadonlySet<string>>(new Set());
  const page = usePage<Contact>(
    (cursor) => api.listBlockedUsers({ limit: PAGE, ...(cursor !== undefined && { cursor }) }),
    keyOf,
    `${snapshot.contactsRevision}:${snapshot.recoveryRevision}`,
    ready && active,
  );
  const { visibleKeys, viewabilityConfig, onViewableItemsChanged } = useRowVisibility();

  const unblock = (userId: string) =>
    action.run(
      () => session.removeBlockedUser(userId),
      () => setChecking((ids) => new Set(ids).add(userId)),
    );
  const check = (userId: string) =>
    action.runRead(
      (signal) => api.getPeerRelationship(userId, signal),
      ({ isBlocked }) => {
        if (isBlocked) {
          action.setReadError(NOT_CONFIRMED);
          return;
        }
        if (page.cursor !== undefined) void page.refresh();
        else page.removeItem(userId);
        setChecking((ids) => new Set([...ids].filter((id) => id !== userId)));
        action.setNotice("已移出黑名单。");
      },
    );
  const change = useDirectoryAction(
    (userId: string) => void (checking.has(userId) ? check(userId) : unblock(userId)),
  );
  const isBusy = page.busy || action.busy;
  return (
    <View style={s.screen}>
      <Header title="黑名单" back={back} />
      <Feedback
        error={action.error}
        readError={page.error}
        busy={isBusy}
        onRetry={page.retry}
        retryLabel="重新加载"
      />
      <Feedback readError={action.readError} notice={action.notice} />
      <RowList
        data={page.items}
        keyExtractor={keyOf}
        renderItem={({ item, index }) => (
          <BlockedUserRow
            item={item}
            divider={index > 0}
            active={active}
            visibleKeys={visibleKeys}
            disabled={!ready || isBusy}
            checking={checking.has(item.userId)}
            onChange={change}
          />
        )}
        extraData={[active, ready, isBusy, checking]}
        viewabilityConfig={viewabilityConfig}
        onViewableItemsChanged={onViewableItemsChanged}
        refreshControl={<PullToRefresh onRefresh={page.refresh} disabled={!ready || !active} />}
        contentContainerStyle={s.listContent}
        ListEmptyComponent={
          page.error ? null : page.loaded ? (
            page.cursor === undefined ? (
              <Empty icon="blocked" title="黑名单为空" />
            ) : null
          ) : (
            <RowsPlaceholder />
          )
        }
        ListFooterComponent={<More cursor={page.cursor} busy={isBusy} onPress={page.more} />}
      />
    </View>
  );
}

const keyOf = ({ userId }: Contact): string => userId;
