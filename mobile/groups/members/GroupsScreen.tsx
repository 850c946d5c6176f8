/*
 * Lists the joined groups page by page, under links for joining, public groups and the person's
 * own requests. The loaded pages are also handed to the organization directory's store, and the
 * directory in turn supplies the title that each row shows. The header belongs to the list, so the
 * links and the open exits scroll with the rows and remain when there are no groups.
 */
import { useCallback } from "react";
import { StyleSheet, View } from "react-native";
import type { GroupSummary } from "../../../core/social/groupRecords";
import { RowList } from "../../../platform/RowList";
import { More } from "../../contacts/kit/More";
import { useLocale } from "../../i18n/LocaleContext";
import { useOrganizationDirectory } from "../../product/folders/OrganizationProvider";
import { organizationDirectoryTitle } from "../../product/folders/organizationDirectory";
import type { DirectoryItem } from "../../product/folders/organizationState";
import { useRememberDirectoryPage } from "../../product/folders/useRememberDirectoryPage";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { IconBadge } from "../../ui/icons/IconBadge";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useProduct } from "../../ui/page/productContext";
import { Row } from "../../ui/Row";
import { RowsPlaceholder } from "../../ui/RowsPlaceholder";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { GroupDirectoryRow } from "../GroupDirectoryRow";
import { useDirectoryAction } from "../useDirectoryAction";
import { useGroupPages } from "../useGroupPages";
import { OpenExits } from "./OpenExits";

const PAGE = 30;

/** The groups that the person is in, and the ways into others. */
export function GroupsScreen() {
  const { session, snapshot, ready, active, push, back } = useProduct();
  const { store, organization, lookup } = useOrganizationDirectory();
  // Names the list by session, so that another account or generation doesn't continue the pages of
  // the one before. OpenExits gets the same string.
  const scope = JSON.stringify([snapshot.scope?.scopeKey ?? null, snapshot.generation]);
  const page = useGroupPages(
    (cursor) => session.listJoinedGroups({ limit: PAGE, ...(cursor !== undefined && { cursor }) }),
    keyOf,
    scope,
    active && ready,
  );
  useRememberDirectoryPage(store, page.items, active, groupItem);
  // Handed to each row, so it changes only when the organization or the lookup does, and not
  // whenever the page state moves.
  const titleFor = useCallback(
    (group: GroupSummary) => organizationDirectoryTitle(organization, groupItem(group), lookup),
    [organization, lookup],
  );
  const open = useDirectoryAction((groupId: string) => push({ kind: "group", groupId }));
  // An avatar is read only while the page is active and the group's status is active or muted. The
  // message for having no groups waits for a finished load; before that, an error leaves the space
  // empty and the Feedback above offers the retry.
  return (
    <View style={s.screen}>
      <Header
        title="群组"
        back={back}
        right={<HeaderButton title="新建" onPress={() => push({ kind: "create-group" })} />}
      />
      <Feedback readError={page.error} onRetry={page.refresh} busy={page.busy} />
      <RowList
        data={page.items}
        keyExtractor={keyOf}
        renderItem={({ item, index }) => (
          <GroupDirectoryRow
            item={item}
            divider={index > 0}
            avatarEnabled={active && (item.status === "active" || item.status === "muted")}
            onOpen={open}
            titleFor={titleFor}
          />
        )}
        refreshControl={<PullToRefresh onRefresh={page.refresh} disabled={!ready || !active} />}
        contentContainerStyle={s.listContent}
        ListHeaderComponent={
          <>
            <WaysIn />
            <OpenExits scope={scope} />
          </>
        }
        ListEmptyComponent={
          page.loaded ? (
            <Empty icon="group" title="尚未加入群组" detail="点击新建，邀请当前服务器的好友。" />
          ) : page.error ? null : (
            <RowsPlaceholder />
          )
        }
        ListFooterComponent={<More cursor={page.cursor} busy={page.growing} onPress={page.more} />}
      />
    </View>
  );
}

/**
 * Serves both the paging and the list, so a group has the same identity in each.
 */
const keyOf = ({ id }: GroupSummary): string => id;

/**
 * Used both for remembering a page and for looking up a title, which keeps the target in one shape
 * for the two. It stands outside the component, so useRememberDirectoryPage is given the same
 * function on every render.
 */
const groupItem = ({ id, name }: GroupSummary): DirectoryItem => ({
  target: { kind: "group", id },
  originalTitle: name,
});

/**
 * Each row only opens another page. Unlike the list, these links don't wait for ready or active,
 * so they can be pressed while the groups are still loading.
 */
function WaysIn() {
  const { choose } = useLocale();
  const { push } = useProduct();
  return (
    <View style={styles.waysIn}>
      <Section>
        <Row
          title={choose("加入群组", "Join a Group")}
          literalTitle
          subtitle={choose("通过当前服务器的群号查找", "Find a group on this server by its ID")}
          literalSubtitle
          leading={<IconBadge name="group" />}
          onPress={() => push({ kind: "join-group" })}
        />
        <Row
          title={choose("公开群组", "Public groups")}
          literalTitle
          leading={<IconBadge name="group" />}
          onPress={() => push({ kind: "public-groups" })}
        />
        <Row
          title={choose("我的入群申请", "My Join Requests")}
          literalTitle
          leading={<IconBadge name="user-plus" />}
          onPress={() => push({ kind: "group-applications", direction: "outgoing" })}
        />
      </Section>
    </View>
  );
}

const styles = StyleSheet.create({ waysIn: { paddingBottom: 8 } });
