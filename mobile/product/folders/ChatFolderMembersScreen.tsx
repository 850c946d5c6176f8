import { useCallback, useEffect, useEffectEvent, useMemo, useState } from "react";
import { FlatList, StyleSheet, Text, View } from "react-native";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import { MAX_CHAT_FOLDER_TARGETS } from "../../../core/messages/organizationRecords";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { useRowVisibility } from "../../ui/lists/rowVisibility";
import { SearchField } from "../../ui/lists/SearchField";
import { useProduct } from "../../ui/page/productContext";
import { RowsPlaceholder } from "../../ui/RowsPlaceholder";
import { SegmentedControl } from "../../ui/SegmentedControl";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { FolderTargetRow } from "./FolderTargetRow";
import { OrganizationStatus } from "./OrganizationStatus";
import {
  createOrganizationDirectorySearch,
  organizationDirectoryTitle,
} from "./organizationDirectory";
import type { DirectoryItem } from "./organizationState";
import { useCurrentTargets } from "./useCurrentTargets";
import { type MembersTab, useFolderCandidates } from "./useFolderCandidates";
import { useFolderDraft } from "./useFolderWriting";
import { useTargetTitles } from "./useTargetTitles";

export interface ChatFolderMembersScreenProps {
  readonly folderId: string;
  /** The folder is new and is saved from here. */
  readonly creating: boolean;
  readonly onCreated: () => void;
}

const TABS: readonly { readonly value: MembersTab; readonly label: string }[] = [
  { value: "friends", label: "好友" },
  { value: "groups", label: "群组" },
  { value: "selected", label: "已选择" },
];

const NO_TARGETS: readonly DirectoryItem["target"][] = [];

/** Chooses the chats of a folder. */
export function ChatFolderMembersScreen({
  folderId,
  creating,
  onCreated,
}: ChatFolderMembersScreenProps) {
  const { active, ready, back } = useProduct();
  const currentTargets = useCurrentTargets();
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const edited = useFolderDraft(folderId);
  const { store, organization, lookup, labels, pending, draft, saved, isConflict } = edited;
  const { mayEdit, atLimit, originalTitle } = edited;
  const titleOf = useTargetTitles(edited);
  const [tab, setTab] = useState<MembersTab>("friends");
  const [query, setQuery] = useState("");
  const [error, setError] = useState("");
  const { visibleKeys, ...visibility } = useRowVisibility();
  const candidates = useFolderCandidates(tab, store);
  const list = tab === "selected" ? undefined : candidates[tab];

  const isCreated =
    creating && active && saved !== undefined && draft?.dirty === false && !isConflict && !pending;
  const tellCreated = useEffectEvent(onCreated);
  // Told once, when the new folder is there.
  useEffect(() => {
    if (isCreated) tellCreated();
  }, [isCreated]);

  const targets = draft?.folder.targets ?? NO_TARGETS;
  const chosen = useMemo(() => new Set(targets.map(organizationTargetKey)), [targets]);
  const chosenItems = useMemo(
    () =>
      currentTargets(targets).map(
        (target): DirectoryItem => ({
          target,
          originalTitle: originalTitle(target, titleOf(target)),
          legacyRemark: labels.get(organizationTargetKey(target))?.legacyRemark,
        }),
      ),
    [targets, currentTargets, originalTitle, titleOf, labels],
  );
  const items = list?.items ?? chosenItems;
  const cursor = list?.cursor;
  const search = useMemo(
    () => createOrganizationDirectorySearch({ items, nextCursor: cursor }, organization, lookup),
    [items, cursor, organization, lookup],
  );
  const page = search(query);
  const isFull = targets.length >= MAX_CHAT_FOLDER_TARGETS;

  const showTab = (next: MembersTab) => {
    setTab(next);
    setQuery("");
    setError("");
  };
  const titleFor = useCallback(
    (item: DirectoryItem) => organizationDirectoryTitle(organization, item, lookup),
    [organization, lookup],
  );
  const toggle = useCallback(
    (target: DirectoryItem["target"]) => {
      if (store?.toggleTarget(folderId, target)) return;
      setError(choose("每个分组最多选择 200 个聊天。", "A folder can contain up to 200 chats."));
    },
    [store, folderId, choose],
  );
  const canCreate = mayEdit && !saved && !atLimit;
  const finish = () => {
    if (!creating) back();
    else if (draft && canCreate) {
      const change = { type: "save-folder", folder: draft.folder } as const;
      void store?.submit(change, draft.baseRevision, digest.randomUuid(), folderId);
    }
  };
  return (
    <View style={s.screen}>
      <Header
        title="选择聊天"
        back={back}
        right={<HeaderButton title="完成" disabled={creating && !canCreate} onPress={finish} />}
      />
      <SegmentedControl value={tab} options={TABS} onChange={showTab} />
      <SearchField
        value={query}
        onChangeText={setQuery}
        placeholder={choose("搜索已加载的名称或备注", "Search loaded names or private names")}
      />
      <OrganizationStatus />
      <Feedback
        inlineNotice={!saved && atLimit ? edited.limitNotice : undefined}
        error={error}
        readError={list?.error}
        onRetry={list && (() => void list.refresh())}
        busy={list?.busy ?? false}
      />
      {isConflict ? (
        <Feedback
          inlineNotice={choose(
            "分组版本已变化。返回编辑页面核对后，再继续选择。",
            "The folder version changed. Return to the editor and review it before continuing.",
          )}
        />
      ) : null}
      <FlatList
        data={page.items}
        keyExtractor={({ target }) => organizationTargetKey(target)}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={s.listContent}
        {...visibility}
        renderItem={({ item, index }) => {
          const id = organizationTargetKey(item.target);
          const checked = chosen.has(id);
          return (
            <FolderTargetRow
              item={item}
              id={id}
              divider={index > 0}
              checked={checked}
              disabled={!mayEdit || (!checked && isFull)}
              active={active}
              visibleKeys={visibleKeys}
              titleFor={titleFor}
              onToggle={toggle}
            />
          );
        }}
        ListEmptyComponent={
          !list || list.loaded ? (
            <Empty icon="folder" title={choose("没有匹配的已加载聊天", "No Loaded Chats Match")} />
          ) : (
            <RowsPlaceholder />
          )
        }
        ListFooterComponent={
          <View style={styles.footer}>
            {page.nextCursor !== undefined ? (
              <Text style={[styles.scope, { color: theme.secondary, textAlign }]}>
                {choose(
                  "搜索范围：已加载的 {value0} 项。",
                  "Search covers {value0} loaded entries.",
                  { value0: items.length },
                )}
              </Text>
            ) : null}
            {list?.error ? (
              <Action
                title="重新加载"
                secondary
                disabled={!ready || list.busy}
                onPress={() => void list.refresh()}
              />
            ) : null}
            {list?.cursor !== undefined ? (
              <Action
                title="加载更多"
                secondary
                disabled={!ready || list.busy}
                onPress={() => void list.more()}
              />
            ) : null}
          </View>
        }
      />
    </View>
  );
}

const styles = StyleSheet.create({
  footer: { padding: 16, gap: 8 },
  scope: { fontSize: 13, lineHeight: 19 },
});
