import { Keyboard, ScrollView, StyleSheet, Text, View } from "react-native";
import type { User } from "../../core/kernel/signInRecords";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { Avatar } from "../ui/Avatar";
import { Field } from "../ui/Field";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import type { FriendRequestDraft, ProductRoute } from "../ui/page/contracts";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { UnbrokenText } from "../ui/theme/UnbrokenText";

type ContactMatchRoute = Extract<ProductRoute, { kind: "contact-match" }>;

export interface ContactMatchScreenProps {
  readonly route: ContactMatchRoute;
  /** Keeps the draft with the page, so that it is there again after a way back. */
  readonly save: (draft: FriendRequestDraft) => void;
}

const MAX_MESSAGE = 1024;

/** An account that was found, and what can be done with it. */
export function ContactMatchScreen({ route, save }: ContactMatchScreenProps) {
  const { session, user: own, active, ready, back, openChat } = useProduct();
  const { busy, error, run } = useAction();
  const { user, draft } = route;
  const userId = user.openImUserId;
  const disabled = !ready || !active || busy;
  const notice = matchNotice(route, own);

  const chat = () => run(() => session.openConversation({ kind: "user", id: userId }), openChat);
  const request = () => {
    Keyboard.dismiss();
    void run(
      () => session.requestFriend({ userId, message: draft.message }),
      () => save({ ...draft, message: "", sent: true }),
    );
  };
  return (
    <View style={s.screen}>
      <Header title="联系人资料" back={back} />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={s.form}>
        <Identity user={user} />
        {notice !== undefined ? (
          <Notice text={notice} />
        ) : route.relationship.isFriend ? (
          <Action title="发送消息" disabled={disabled} onPress={chat} />
        ) : (
          <>
            <Field
              label="验证消息"
              value={draft.message}
              onChangeText={(message) => save({ ...draft, message })}
              maxLength={MAX_MESSAGE}
              editable={!busy}
              multiline
              style={styles.message}
            />
            <Action title="发送好友申请" disabled={disabled} onPress={request} />
          </>
        )}
      </ScrollView>
      <Feedback error={error} />
    </View>
  );
}

/** Why nothing can be done here, when that is so. */
function matchNotice(
  { user, relationship, draft }: ContactMatchRoute,
  own: User,
): string | undefined {
  if (user.id === own.id) return "这是你自己的账号。";
  if (relationship.isBlocked) return "此账号在黑名单中，请在黑名单页面移出后再添加。";
  if (relationship.isFriend) return undefined;
  return draft.sent ? "好友申请已提交。可在「新的朋友」中查看结果。" : undefined;
}

function Identity({ user }: { readonly user: User }) {
  const theme = useTheme();
  const { active } = useProduct();
  return (
    <View style={styles.identity}>
      <Avatar
        name={user.displayName}
        userId={user.openImUserId}
        version={user.avatarVersion}
        size={96}
        readEnabled={active}
        refresh
      />
      <UnbrokenText
        role="heading"
        aria-level={2}
        style={[s.profileName, styles.name, { color: theme.text }]}
      >
        {user.displayName}
      </UnbrokenText>
      <Text selectable style={[styles.username, { color: theme.secondary }]}>
        {`@${user.username}`}
      </Text>
    </View>
  );
}

function Notice({ text }: { readonly text: string }) {
  const theme = useTheme();
  const { t } = useLocale();
  return <Text style={[styles.notice, { color: theme.secondary }]}>{t(text)}</Text>;
}

const styles = StyleSheet.create({
  identity: { alignItems: "center", gap: 4, paddingTop: 12 },
  name: { marginTop: 12, fontSize: 22, lineHeight: 30 },
  username: { fontSize: 15, lineHeight: 22 },
  notice: { fontSize: 15, lineHeight: 22, textAlign: "center", paddingHorizontal: 12 },
  message: { minHeight: 96 },
});
