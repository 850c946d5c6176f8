import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { useCreateChatFolder } from "../product/folders/useFolderWriting";
import { IconBadge } from "../ui/icons/IconBadge";
import { UnreadBadge } from "../ui/icons/UnreadBadge";
import { useProduct } from "../ui/page/productContext";
import { Row } from "../ui/Row";
import { Section } from "../ui/Section";
import { useTheme } from "../ui/theme/ThemeContext";

export interface ContactsHeaderProps {
  /** How many friends the list below holds; none while it shows no rows. */
  readonly loaded: number;
  readonly hasMore: boolean;
}

/** Where else the contacts lead, above the friends. */
export function DirectoryHeader(props: ContactsHeaderProps) {
  const { push, pendingFriendRequests } = useProduct();
  return (
    <View>
      <Section topSpacing={0}>
        <Row
          title="新的朋友"
          leading={<IconBadge name="user-plus" />}
          trailing={
            pendingFriendRequests > 0 ? <UnreadBadge count={pendingFriendRequests} /> : undefined
          }
          onPress={() => push({ kind: "requests" })}
        />
        <Row
          title="群组"
          leading={<IconBadge name="group" />}
          onPress={() => push({ kind: "groups" })}
        />
        <Row
          title="黑名单"
          leading={<IconBadge name="blocked" />}
          onPress={() => push({ kind: "blocked" })}
        />
      </Section>
      <ContactsCaption {...props} />
    </View>
  );
}

/** What a new message can begin with, other than a friend. */
export function PickerHeader(props: ContactsHeaderProps) {
  const { push } = useProduct();
  const { choose } = useLocale();
  const { canCreate, create } = useCreateChatFolder();
  return (
    <View>
      <Section topSpacing={0}>
        <Row
          title="新建群组"
          subtitle="选择当前服务器的好友"
          leading={<IconBadge name="group" />}
          onPress={() => push({ kind: "create-group" })}
        />
        <Row
          title="新建分组"
          subtitle={choose("整理好友和群聊", "Organize friends and groups")}
          literalSubtitle
          leading={<IconBadge name="folder" />}
          disabled={!canCreate}
          onPress={create}
        />
      </Section>
      <ContactsCaption {...props} />
    </View>
  );
}

function ContactsCaption({ loaded, hasMore }: ContactsHeaderProps) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  if (loaded === 0) return null;
  return (
    <Text aria-live="polite" style={[styles.caption, { color: theme.secondary, textAlign }]}>
      {hasMore
        ? choose("联系人 · 已加载 {value0} 人", "Contacts · {value0} loaded", { value0: loaded })
        : choose("联系人", "Contacts")}
    </Text>
  );
}

const styles = StyleSheet.create({
  caption: {
    paddingHorizontal: 20,
    paddingTop: 16,
    paddingBottom: 4,
    fontSize: 14,
    lineHeight: 20,
    fontWeight: "600",
  },
});
