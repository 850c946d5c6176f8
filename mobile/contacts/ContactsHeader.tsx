import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { hasScreen } from "../product/availableScreens";
import { IconBadge, Row, Section, useTheme } from "../ui/controls";
import { useProduct } from "../ui/productContext";
import { UnreadBadge } from "../ui/UnreadBadge";

export interface ContactsHeaderProps {
  readonly compose: boolean;
  /** How many friends the list below holds; none while it shows no rows. */
  readonly loaded: number;
  readonly hasMore: boolean;
}

/** What else there is to do, above the friends. */
export function ContactsHeader({ compose, loaded, hasMore }: ContactsHeaderProps) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const caption = hasMore
    ? choose("联系人 · 已加载 {value0} 人", "Contacts · {value0} loaded", { value0: loaded })
    : choose("联系人", "Contacts");
  return (
    <View style={styles.header}>
      <Section topSpacing={0}>{compose ? <ComposeRows /> : <DirectoryRows />}</Section>
      {loaded > 0 ? (
        <Text aria-live="polite" style={[styles.caption, { color: theme.secondary, textAlign }]}>
          {caption}
        </Text>
      ) : null}
    </View>
  );
}

function DirectoryRows() {
  const { push, pendingFriendRequests } = useProduct();
  return (
    <>
      <Row
        title="新的朋友"
        leading={<IconBadge name="user-plus" />}
        trailing={
          pendingFriendRequests > 0 ? <UnreadBadge count={pendingFriendRequests} /> : undefined
        }
        onPress={() => push({ kind: "requests" })}
      />
      {hasScreen("groups") ? (
        <Row
          title="群组"
          leading={<IconBadge name="group" />}
          onPress={() => push({ kind: "groups" })}
        />
      ) : null}
      {hasScreen("blocked") ? (
        <Row
          title="黑名单"
          leading={<IconBadge name="blocked" />}
          onPress={() => push({ kind: "blocked" })}
        />
      ) : null}
    </>
  );
}

function ComposeRows() {
  const { push } = useProduct();
  return (
    <Row
      title="新建群组"
      subtitle="选择当前服务器的好友"
      leading={<IconBadge name="group" />}
      onPress={() => push({ kind: "create-group" })}
    />
  );
}

const styles = StyleSheet.create({
  header: { paddingBottom: 4 },
  caption: {
    paddingHorizontal: 20,
    paddingTop: 16,
    fontSize: 14,
    lineHeight: 20,
    fontWeight: "600",
  },
});
