import { useState } from "react";
import { FlatList, View } from "react-native";
import { createListSearch } from "../../../core/social/contacts/listSearch";
import { Avatar } from "../Avatar";
import { Empty } from "../Empty";
import { GLASS_TAB_BAR_MIN_HEIGHT, GlassTabBar } from "../GlassTabBar";
import { MainHeaderIcon } from "../icons/MainHeaderIcon";
import { UnreadBadge } from "../icons/UnreadBadge";
import { PullToRefresh } from "../lists/refresh";
import { ListSearchField, SearchListLayers, useSearchSnapshot } from "../lists/SearchPanes";
import { createSearchDraft } from "../lists/searchDraft";
import { MainHeader, MainHeaderButton } from "../MainHeader";
import type { Tab } from "../page/contracts";
import { Row } from "../Row";
import { GlassMaterial } from "../theme/GlassMaterial";
import { s } from "../theme/styles";
import { useTheme } from "../theme/ThemeContext";

const people = Array.from({ length: 40 }, (_, index) => ({
  id: String(index),
  name: ["Anna Berg", "林夏", "Omar Haddad", "Weekend Hikers", "Élise Martin"][index % 5] ?? "",
  unread: index % 4 === 0 ? index + 1 : 0,
}));

const nothing = () => undefined;
const refresh = () => new Promise((done) => setTimeout(done, 1000));

export function TabPage() {
  const theme = useTheme();
  const [tab, setTab] = useState<Tab>("chats");
  const [draft] = useState(createSearchDraft);
  const [search] = useState(() => createListSearch(people, ({ name }) => name));
  const found = useSearchSnapshot(draft, search);
  const rows = found ?? people;
  return (
    <View style={s.screen}>
      <MainHeader
        title="聊天"
        updating
        left={
          <MainHeaderButton label="Sort" onPress={nothing} outlineOnly>
            <MainHeaderIcon name="sort" color={theme.text} />
          </MainHeaderButton>
        }
        right={
          <MainHeaderButton label="Scan" onPress={nothing}>
            <MainHeaderIcon name="scan" color={theme.text} />
          </MainHeaderButton>
        }
      />
      <ListSearchField draft={draft} placeholder="搜索聊天" />
      <SearchListLayers
        searching={found !== undefined}
        hasMatches={rows.length > 0}
        renderEmpty={() => <Empty title="没有匹配的聊天" icon="search" />}
        renderList={(searching) => (
          <FlatList
            data={searching ? rows : people}
            refreshControl={searching ? undefined : <PullToRefresh onRefresh={refresh} />}
            keyExtractor={({ id }) => id}
            contentContainerStyle={{ paddingBottom: GLASS_TAB_BAR_MIN_HEIGHT + 32 }}
            renderItem={({ item }) => (
              <View>
                {item.unread > 0 ? <GlassMaterial tone="row-unread" /> : null}
                <Row
                  leading={<Avatar name={item.name} userId={item.id} />}
                  title={item.name}
                  literalTitle
                  subtitle="The bus leaves at seven."
                  literalSubtitle
                  chevron={false}
                  trailing={<UnreadBadge count={item.unread} />}
                  onPress={nothing}
                />
              </View>
            )}
          />
        )}
      />
      <GlassTabBar
        tabs={[
          { key: "chats", title: "聊天" },
          { key: "contacts", title: "联系人" },
          { key: "settings", title: "设置" },
        ]}
        selected={tab}
        unread={120}
        contactsUnread={3}
        bottom={12}
        onSelect={setTab}
      />
    </View>
  );
}
