/*
 * Shows a group's members page by page, with a nickname search and a switch between all members
 * and administrators. One state object holds the text being typed together with the query and
 * filter in force; memberDirectoryRead turns it and the group's details into a request, or into
 * undefined while nothing may be read. The request also names the paged list, so a new query or
 * filter starts another one. In a group that hides its members, the submitted query is matched
 * here against the loaded rows.
 */
import { useMemo, useState } from "react";
import { Keyboard, StyleSheet, View } from "react-native";
import { selectMatchingGroupMembers } from "../../../core/social/groupMemberPages";
import type { GroupMember } from "../../../core/social/groupMembers";
import { canManageGroup } from "../../../core/social/groupPermissions";
import { RowList } from "../../../platform/RowList";
import { More } from "../../contacts/kit/More";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Empty } from "../../ui/Empty";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useRowVisibility } from "../../ui/lists/rowVisibility";
import { useProduct } from "../../ui/page/productContext";
import { RowsPlaceholder } from "../../ui/RowsPlaceholder";
import { SegmentedControl } from "../../ui/SegmentedControl";
import { useSideBySide } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { GroupInviteControl } from "../GroupInviteControl";
import { useDirectoryAction } from "../useDirectoryAction";
import { useGroupPages } from "../useGroupPages";
import type { NativeGroupWorkflowHandle } from "../workflow/useNativeGroupWorkflow";
import { MemberRow } from "./MemberRow";
import {
  createNativeGroupMemberDirectory,
  editNativeGroupMemberSearch,
  filterNativeGroupMembers,
  type GroupMemberDirectory,
  hidesMembers,
  memberDirectoryRead,
  submitNativeGroupMemberSearch,
} from "./memberDirectory";

export interface GroupMembersDirectoryProps {
  readonly groupId: string;
  /** Names the directory: the group, the membership, and what it may see. */
  readonly scope: string;
  readonly workflow: NativeGroupWorkflowHandle;
}

/**
 * Looser than the 128 characters that the messages name, since maxLength counts UTF-16 units: 128
 * characters of two units each, as many emoji are, still fit in 256. A text between the two limits
 * can be typed and is left to the check on submit.
 */
const MAX_INPUT = 256;

export function GroupMembersDirectory({ groupId, scope, workflow }: GroupMembersDirectoryProps) {
  const { choose } = useLocale();
  const { session, ready, active, push, back } = useProduct();
  // Passed as a function, so React builds the first state once per mount and not on every render.
  const [state, setState] = useState(createNativeGroupMemberDirectory);
  const { details, loading, readError } = workflow;
  const { query, filter } = state;

  // All follows the details as they were read last.
  const read = memberDirectoryRead(groupId, details, state);
  const enabled = read !== undefined && ready && active;
  const isHidden = details !== undefined && hidesMembers(details);
  // Asks for 30 members at a time, or 20 when the request carries a query, and leaves the cursor
  // out of the first request. The JSON string is the list's identity, so it must hold whatever
  // changes the result.
  const page = useGroupPages(
    (cursor) =>
      session.listGroupMembers({
        groupId,
        limit: read?.query === undefined ? 30 : 20,
        ...read,
        ...(cursor !== undefined && { cursor }),
      }),
    keyOf,
    JSON.stringify([scope, read?.query ?? null, read?.filter ?? null]),
    enabled,
  );
  // Set only for a hidden member list with a submitted query. Text that is merely typed filters
  // nothing.
  const match = useMemo(
    () => (isHidden && query !== undefined ? selectMatchingGroupMembers(query) : undefined),
    [isHidden, query],
  );
  // Covers only what has been loaded: a matching member on a later page turns up once More has
  // fetched that page.
  const rows = match ? match(page.items) : page.items;
  const { visibleKeys, ...visibility } = useRowVisibility();
  const open = useDirectoryAction((userId: string) =>
    push({ kind: "group-member", groupId, userId }),
  );

  // Another search may be asked for at any time: it is read as soon as the group's details are there.
  const isSameSearch = state.input.trim() === (query ?? "");
  // A repeat of the current search waits until the page is idle, but a different one may replace
  // it at once. With no query, an input of two spaces trims to nothing and counts as the same;
  // typing "li" makes it different.
  const mayNotSearch = !enabled || (page.busy && isSameSearch);
  const search = () => {
    // The keyboard's search key calls this directly, past the disabled button, so the check is
    // needed here as well.
    if (mayNotSearch) return;
    const next = submitNativeGroupMemberSearch(state);
    // Stored even when the query is invalid, because the error message is drawn from this state.
    // Below, query and filter still hold this render's values, which tells a repeated search, to
    // be read again, from a changed one.
    setState(next);
    if (next.invalidQuery) return;
    Keyboard.dismiss();
    // Another search has another list, which is read by itself.
    if (!isHidden && next.query === query && next.filter === filter) void page.refresh();
  };
  // Reads the details first, since they decide whether and how members may be listed. The members
  // are refreshed only if the fresh details lead to the same query and filter, as page still
  // belongs to the request of this render; a changed request names another list.
  const reloadMembers = async () => {
    const fresh = memberDirectoryRead(groupId, await workflow.refresh(), state);
    if (fresh && fresh.filter === read?.filter && fresh.query === read?.query) await page.refresh();
  };
  // An invalid query hides any read error, and failed details hide a failed page. The notice that
  // viewing isn't allowed waits until the details are there, nothing is loading and the session
  // can act, so it doesn't flash up in passing. An empty list shows placeholders until its first
  // load is done, and nothing after an error, which the message above already tells.
  return (
    <View style={s.screen}>
      <Header
        title="群成员"
        back={back}
        right={
          details && canManageGroup(details) ? (
            <GroupInviteControl details={details}>
              {(invite) => (
                <HeaderButton
                  title="邀请"
                  disabled={!enabled || workflow.blocked}
                  onPress={invite}
                />
              )}
            </GroupInviteControl>
          ) : undefined
        }
      />
      {read ? (
        <>
          <SearchBar
            input={state.input}
            isHidden={isHidden}
            disabled={mayNotSearch}
            onChange={(text) => setState((now) => editNativeGroupMemberSearch(now, text))}
            onSearch={search}
          />
          {isHidden ? null : (
            <SegmentedControl
              value={filter}
              options={[
                { value: "all", label: "全部成员" },
                { value: "administrators", label: "管理员", disabled: query !== undefined },
              ]}
              onChange={(value) => setState((now) => filterNativeGroupMembers(now, value))}
            />
          )}
        </>
      ) : null}
      <Feedback
        readError={
          state.invalidQuery
            ? choose(
                "昵称关键词最多128个字符，且不能含%、_或控制字符。",
                "Use up to 128 characters. %, _ and control characters are not supported.",
              )
            : readError || page.error
        }
      />
      {readError ? (
        <Action
          title={choose("重新加载群资料", "Reload Group Info")}
          secondary
          disabled={!ready || !active || loading}
          onPress={() => void workflow.refresh()}
        />
      ) : null}
      {details && !read && !loading && !readError && ready && active ? (
        <Feedback
          inlineNotice={choose(
            "当前身份或群状态不允许查看成员。",
            "Your current membership or the group status does not allow viewing members.",
          )}
        />
      ) : null}
      {read && page.error ? (
        <Action
          title={choose("重新加载成员", "Reload Members")}
          secondary
          disabled={!enabled || page.busy}
          onPress={() => void reloadMembers()}
        />
      ) : null}
      {read ? (
        <RowList
          // Another list begins at its top.
          key={JSON.stringify([query, filter])}
          data={rows}
          keyExtractor={keyOf}
          renderItem={({ item, index }) => (
            <MemberRow
              member={item}
              divider={index > 0}
              disabled={!enabled}
              visibleKeys={visibleKeys}
              onOpen={open}
            />
          )}
          {...visibility}
          keyboardDismissMode="on-drag"
          keyboardShouldPersistTaps="handled"
          refreshControl={<PullToRefresh onRefresh={page.refresh} disabled={!enabled} />}
          contentContainerStyle={s.listContent}
          ListEmptyComponent={
            page.error ? null : page.loaded ? (
              <NoMembers state={state} isHidden={isHidden} />
            ) : (
              <RowsPlaceholder />
            )
          }
          ListFooterComponent={
            page.error ? null : (
              <More cursor={page.cursor} busy={page.growing || !enabled} onPress={page.more} />
            )
          }
        />
      ) : !details && !readError ? (
        <RowsPlaceholder />
      ) : null}
    </View>
  );
}

/**
 * MemberRow looks up its visibility by userId, so the row keys must be the same ids.
 */
const keyOf = ({ userId }: GroupMember): string => userId;

/**
 * Chinese first, then English, the order in which choose takes its arguments; as const keeps it a
 * pair that can be spread into the call.
 */
const LOADED_ONLY = [
  "按昵称搜索已加载的群主和管理员。",
  "Search loaded owners and admins by nickname.",
] as const;

interface SearchBarProps {
  readonly input: string;
  readonly isHidden: boolean;
  /**
   * Turns off the button only; the field and its search key don't follow it.
   */
  readonly disabled: boolean;
  readonly onChange: (text: string) => void;
  readonly onSearch: () => void;
}

function SearchBar({ input, isHidden, disabled, onChange, onSearch }: SearchBarProps) {
  const { choose } = useLocale();
  const { active } = useProduct();
  // useSideBySide is a hook called inside the style, so no early return may come before it.
  return (
    <View style={[styles.search, useSideBySide()]}>
      <View style={s.grow}>
        <Field
          label={choose("搜索群成员昵称", "Search Member Nicknames")}
          placeholder={choose("输入昵称后搜索", "Enter a nickname, then search")}
          accessibilityHint={
            isHidden
              ? choose(...LOADED_ONLY)
              : choose(
                  "搜索全部群成员的昵称，个人备注不参与；最多128个字符，不支持%和_。点击搜索或键盘搜索键提交；清空返回成员列表。",
                  "Search nicknames across all group members, excluding personal notes. Up to 128 characters; % and _ are not supported. Submit with Search or the keyboard search key. Clear to return to the member list.",
                )
          }
          value={input}
          onChangeText={onChange}
          maxLength={MAX_INPUT}
          autoCapitalize="none"
          returnKeyType="search"
          editable={active}
          onSubmitEditing={onSearch}
        />
      </View>
      <Action title={choose("搜索", "Search")} disabled={disabled} onPress={onSearch} />
    </View>
  );
}

interface NoMembersProps {
  readonly state: GroupMemberDirectory;
  readonly isHidden: boolean;
}

/**
 * Without a query there is simply nobody to show; with one, the advice depends on whether the
 * search covered all members or just the loaded ones.
 */
function NoMembers({ state, isHidden }: NoMembersProps) {
  const { choose } = useLocale();
  if (state.query === undefined) return <Empty icon="contacts" title="没有可显示的成员" />;
  return (
    <Empty
      icon="contacts"
      title={choose("没有匹配的成员", "No Matching Members")}
      detail={
        isHidden
          ? choose(...LOADED_ONLY)
          : choose(
              "请更换昵称关键词，或清空搜索查看全部成员。",
              "Try another nickname or clear the search to view all members.",
            )
      }
    />
  );
}

const styles = StyleSheet.create({
  search: { paddingHorizontal: 20, paddingTop: 12, gap: 8, alignItems: "flex-end" },
});
