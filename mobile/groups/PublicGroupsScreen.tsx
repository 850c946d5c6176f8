import { View } from "react-native";
import type { GroupSummary } from "../../core/social/groupRecords";
import { RowList } from "../../platform/RowList";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { Empty } from "../ui/Empty";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { PullToRefresh } from "../ui/lists/refresh";
import { usePage } from "../ui/lists/usePage";
import { useProduct } from "../ui/page/productContext";
import { RowsPlaceholder } from "../ui/RowsPlaceholder";
import { s } from "../ui/theme/styles";
import { GroupDirectoryRow } from "./GroupDirectoryRow";
import { useDirectoryAction } from "./useDirectoryAction";
import { useNativeGroupDrafts } from "./workflow/NativeGroupWorkflowProvider";

const PAGE = 20;

/** The groups that the server lists for everybody. */
export function PublicGroupsScreen() {
  const { api, snapshot, ready, active, push, back } = useProduct();
  const { choose } = useLocale();
  const { admission, touch } = useNativeGroupDrafts();
  const page = usePage(
    (cursor) => api.listPublicGroups({ limit: PAGE, ...(cursor !== undefined && { cursor }) }),
    keyOf,
    `${snapshot.scope?.scopeKey}:${snapshot.generation}`,
    active && ready,
  );
  const open = useDirectoryAction((groupId: string) => {
    admission.search = groupId;
    admission.targetId = groupId;
    admission.invitation = undefined;
    touch();
    push({ kind: "group-match", groupId });
  });
  return (
    <View style={s.screen}>
      <Header title={choose("公开群组", "Public groups")} literalTitle back={back} />
      <Feedback readError={page.error} onRetry={page.refresh} busy={page.busy} />
      <RowList
        data={page.items}
        keyExtractor={keyOf}
        renderItem={({ item, index }) => (
          <GroupDirectoryRow item={item} divider={index > 0} avatarEnabled={false} onOpen={open} />
        )}
        onEndReached={page.more}
        onEndReachedThreshold={0.5}
        refreshControl={<PullToRefresh onRefresh={page.refresh} disabled={!ready || !active} />}
        contentContainerStyle={s.listContent}
        ListEmptyComponent={
          page.error ? null : page.loaded ? (
            <Empty icon="group" title={choose("暂无公开群组", "No public groups yet")} />
          ) : (
            <RowsPlaceholder />
          )
        }
        ListFooterComponent={
          page.error ? (
            <Action
              title={choose("重试", "Retry")}
              secondary
              disabled={page.busy}
              onPress={page.refresh}
            />
          ) : null
        }
      />
    </View>
  );
}

const keyOf = ({ id }: GroupSummary): string => id;
