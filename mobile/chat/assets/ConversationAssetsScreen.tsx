import { useMemo, useRef, useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { GroupSummary } from "../../../core/social/groupRecords";
import { links } from "../../../platform/links";
import { RowList } from "../../../platform/RowList";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Avatar } from "../../ui/Avatar";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { PullToRefresh } from "../../ui/lists/refresh";
import { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import type { AssetCategory } from "../../ui/page/contracts";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { Row } from "../../ui/Row";
import { useTextsAlone } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { ChatMediaPreviews } from "../media/view/ChatMediaPreviews";
import { MediaViewer } from "../media/view/MediaViewer";
import { FileRow, LinkRow, MediaTile } from "./AssetRows";
import { type AssetRow, assetRows, type MediaMessage } from "./assetRowList";
import { useAssetAccess } from "./useAssetAccess";
import { findMedia, useAssets } from "./useAssets";

export interface ConversationAssetsScreenProps {
  readonly conversation: ConversationSummary;
  readonly category: AssetCategory;
  /** What the person calls the chat. */
  readonly profileTitle: string;
  readonly onBack: () => void;
  readonly onCategoryChange: (category: AssetCategory) => void;
  readonly onOpenGroup: (group: GroupSummary) => void;
}

const CATEGORIES = ["media", "files", "links", "groups"] as const;
const FIRST_ROWS = 6;

/** What a chat holds: media, files, links, and the groups that both are in. */
export function ConversationAssetsScreen(props: ConversationAssetsScreenProps) {
  const isGroup = props.conversation.recipient.kind === "group";
  // A group shares no groups with anybody.
  const category = isGroup && props.category === "groups" ? "media" : props.category;
  return <ConversationAssetsBody {...props} category={category} />;
}

function ConversationAssetsBody(props: ConversationAssetsScreenProps) {
  const { conversation, category, profileTitle, onBack, onCategoryChange, onOpenGroup } = props;
  const { ready, active } = useProduct();
  const { choose } = useLocale();
  const action = useAction();
  const access = useAssetAccess(conversation);
  const canLoad = access.allowed && ready && active;
  const list = JSON.stringify([access.ownerKey, category]);
  const { page, assets } = useAssets(conversation, category, list, canLoad);
  const rows = useMemo(() => (access.allowed ? assetRows(assets) : []), [access.allowed, assets]);

  const [opened, setOpened] = useState<{ list: string; message: MediaMessage }>();
  const [open] = useState(() => ({ current: (_message: MediaMessage) => {} }));
  open.current = (message) => setOpened({ list, message });
  const [handlers] = useState(() => ({
    media: (message: MediaMessage) => open.current(message),
  }));
  const openLink = (url: string) => void action.run(() => links.open(url));
  const shown =
    active && access.allowed && opened?.list === list
      ? findMedia(assets, opened.message.clientMsgId)
      : undefined;

  const [visibleKeys] = useState(() => new VisibleKeyStore());
  const watch = useRef(({ viewableItems }: { viewableItems: readonly { item: AssetRow }[] }) =>
    visibleKeys.update(
      viewableItems.flatMap(({ item }) =>
        item.kind === "media" ? item.messages.map(({ clientMsgId }) => clientMsgId) : [],
      ),
    ),
  );

  const titles = useCategoryTitles();
  const isBusy = page.busy || access.busy;
  const retry = () => void (access.readError ? access.checkPermission() : page.retry());
  const renderRow = ({ item, index }: { item: AssetRow; index: number }) => {
    switch (item.kind) {
      case "media":
        return (
          <View style={styles.tiles}>
            {item.messages.map((message) => (
              <View key={message.clientMsgId} style={styles.tile}>
                <MediaTile
                  message={message}
                  allowed={access.allowed}
                  isFirst={index < FIRST_ROWS}
                  visibleKeys={visibleKeys}
                  onOpen={handlers.media}
                />
              </View>
            ))}
            {item.messages.length < 3 ? <View style={{ flex: 3 - item.messages.length }} /> : null}
          </View>
        );
      case "file":
        return (
          <FileRow message={item.message} disabled={!access.allowed} onOpen={handlers.media} />
        );
      case "link":
        return <LinkRow url={item.url} disabled={action.busy} onOpen={openLink} />;
      case "group":
        return (
          <Row
            title={item.group.name}
            literalTitle
            leading={
              <Avatar
                name={item.group.name}
                groupId={item.group.id}
                size={44}
                readEnabled={canLoad}
              />
            }
            dividerBefore={index > 0}
            onPress={() => onOpenGroup(item.group)}
          />
        );
    }
  };
  return (
    <View style={s.screen}>
      <Header
        title={profileTitle || conversation.title || titles[category]}
        literalTitle
        back={onBack}
      />
      <CategoryTabs
        categories={
          conversation.recipient.kind === "group"
            ? CATEGORIES.filter((kind) => kind !== "groups")
            : CATEGORIES
        }
        selected={category}
        onSelect={onCategoryChange}
      />
      <Feedback
        error={action.error}
        readError={page.error || access.readError}
        busy={isBusy}
        onRetry={retry}
      />
      {active && !ready ? (
        <Feedback
          inlineNotice={choose(
            "连接恢复后可继续读取资料。",
            "You can continue after the connection recovers.",
          )}
        />
      ) : null}
      {access.isRefused ? (
        <Feedback
          inlineNotice={choose(
            "当前无法读取这段聊天资料。",
            "This chat history is currently unavailable.",
          )}
        />
      ) : null}
      <ChatMediaPreviews value={access.grants}>
        <RowList
          key={category}
          data={rows}
          keyExtractor={({ key }) => key}
          getItemType={({ kind }) => kind}
          renderItem={renderRow}
          extraData={[access.allowed, canLoad, action.busy]}
          viewabilityConfig={{ itemVisiblePercentThreshold: 10 }}
          onViewableItemsChanged={watch.current}
          refreshControl={<PullToRefresh onRefresh={page.refresh} disabled={!canLoad} />}
          contentContainerStyle={s.listContent}
          ListEmptyComponent={
            <EmptyText shown={access.allowed && page.loaded} hasMore={page.cursor !== undefined} />
          }
          ListFooterComponent={
            page.cursor !== undefined || page.error ? (
              <Action
                title={
                  page.error
                    ? choose("重新加载", "Reload")
                    : category === "groups"
                      ? choose("继续查找共同群组", "Continue finding groups in common")
                      : choose("继续加载更早记录", "Load earlier history")
                }
                secondary
                disabled={!canLoad || page.growing}
                onPress={() => void (page.error ? page.retry() : page.more())}
              />
            ) : null
          }
        />
        {shown ? <MediaViewer message={shown} close={() => setOpened(undefined)} /> : null}
      </ChatMediaPreviews>
    </View>
  );
}

function useCategoryTitles(): Readonly<Record<AssetCategory, string>> {
  const { choose } = useLocale();
  return {
    media: choose("媒体", "Media"),
    files: choose("文件", "Files"),
    links: choose("链接", "Links"),
    groups: choose("群组", "Groups"),
  };
}

interface CategoryTabsProps {
  readonly categories: readonly AssetCategory[];
  readonly selected: AssetCategory;
  readonly onSelect: (category: AssetCategory) => void;
}

function CategoryTabs({ categories, selected, onSelect }: CategoryTabsProps) {
  const theme = useTheme();
  const { rowDirection } = useLocale();
  const titles = useCategoryTitles();
  const textsAlone = useTextsAlone();
  return (
    <View role="tablist" style={[styles.tabs, { flexDirection: rowDirection }]}>
      {categories.map((category) => {
        const isSelected = category === selected;
        return (
          <Pressable
            key={category}
            role="tab"
            aria-selected={isSelected}
            onPress={() => {
              if (!isSelected) onSelect(category);
            }}
            style={[
              styles.tab,
              textsAlone && styles.half,
              isSelected && { borderBottomColor: theme.accentLine },
            ]}
          >
            <Text
              style={[styles.tabTitle, { color: isSelected ? theme.accentText : theme.secondary }]}
            >
              {titles[category]}
            </Text>
          </Pressable>
        );
      })}
    </View>
  );
}

function EmptyText({ shown, hasMore }: { readonly shown: boolean; readonly hasMore: boolean }) {
  const theme = useTheme();
  const { choose } = useLocale();
  return (
    <Text
      aria-hidden={!shown}
      style={[styles.empty, { color: theme.secondary, opacity: shown ? 1 : 0 }]}
    >
      {hasMore
        ? choose(
            "这批记录中没有此类内容，可继续加载。",
            "No matching items in this batch. Continue to load more.",
          )
        : choose("没有可显示的内容。", "No items to display.")}
    </Text>
  );
}

const styles = StyleSheet.create({
  tabs: { flexWrap: "wrap", paddingHorizontal: 12 },
  tab: {
    flex: 1,
    minHeight: 46,
    alignItems: "center",
    justifyContent: "center",
    borderBottomWidth: 2,
    borderBottomColor: "transparent",
  },
  half: { flexBasis: "40%" },
  tabTitle: { fontSize: 15, lineHeight: 21, fontWeight: "600" },
  tiles: { flexDirection: "row", gap: 2, marginBottom: 2 },
  tile: { flex: 1, aspectRatio: 1 },
  empty: { marginTop: 40, marginHorizontal: 30, fontSize: 15, lineHeight: 22, textAlign: "center" },
});
