import { useState } from "react";
import { FlatList, Keyboard, StyleSheet, Text, View } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import { againWhenBack, sendThrough, untilBack } from "../../../core/session/comingBack";
import type { SessionController } from "../../../core/session/SessionController";
import { contactShareLink } from "../../../core/social/contacts/shareLinks";
import { bindSession } from "../../../core/social/workflows/sessionBinding";
import { useDirectoryAction } from "../../groups/useDirectoryAction";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Avatar } from "../../ui/Avatar";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { RowVisibility, useRowVisibility } from "../../ui/lists/rowVisibility";
import { SearchField } from "../../ui/lists/SearchField";
import type { ContactRouteTarget } from "../../ui/page/contracts";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { ShareChoice, withChosen } from "./ShareChoice";
import { recipientOf, type ShareTarget } from "./shareTargets";
import { useBackAfterShare } from "./useBackAfterShare";
import { useShareTargets } from "./useShareTargets";

const MOST_TARGETS = 50;
const NONE: ReadonlyMap<string, ShareTarget> = new Map();

/** Sends a contact's card into chats. */
export function ContactSharingScreen({ contact }: { readonly contact: ContactRouteTarget }) {
  const product = useProduct();
  const { session, instance, ready, active, back } = product;
  const { choose, rowDirection, textAlign } = useLocale();
  const theme = useTheme();
  const action = useAction(contact.userId);
  const [query, setQuery] = useState("");
  const [picked, setPicked] = useState(NONE);
  const targets = useShareTargets(product, query, "contact");
  const { visibleKeys, viewabilityConfig, onViewableItemsChanged } = useRowVisibility();
  const leave = useBackAfterShare();

  const toggle = useDirectoryAction((target: ShareTarget) =>
    setPicked((before) => {
      const after = new Map(before);
      if (!after.delete(target.key) && after.size < MOST_TARGETS) after.set(target.key, target);
      return after;
    }),
  );
  const report = ({ sent, failed }: ContactShareOutcome) => {
    if (sent > 0) setPicked(NONE);
    if (sent > 0 && failed === 0) {
      action.setNotice(choose("已分享", "Shared"));
      leave();
    } else if (sent > 0) {
      action.setError(
        choose(
          "已分享给 {value0} 个对话，有 {value1} 个发送失败。",
          "Shared to {value0} chats; {value1} failed.",
          { value0: sent, value1: failed },
        ),
      );
    } else if (failed > 0) {
      action.setError(bilingual("分享失败，请重试。", "Share failed. Please try again."));
    }
  };
  const canSend = ready && picked.size > 0 && !action.busy;
  const send = () => {
    if (!canSend || !active) return;
    Keyboard.dismiss();
    void action.run(async () => {
      const { userId, displayName } = contact;
      // In here, so that a contact whose fields don't fit is told of.
      const text = contactShareLink({ instanceId: instance.instanceId, userId, displayName });
      return shareContactText(session, text, [...picked.values()]);
    }, report);
  };

  const sendLabel = choose("发送", "Send");
  return (
    <View style={s.screen}>
      <Header title={choose("分享联系人", "Share Contact")} literalTitle back={back} />
      <View style={[styles.contact, { flexDirection: rowDirection }]}>
        <Avatar name={contact.displayName} userId={contact.userId} size={50} readEnabled={active} />
        <View style={s.grow}>
          <Text numberOfLines={1} style={[styles.name, { color: theme.text, textAlign }]}>
            {contact.displayName}
          </Text>
          <Text style={[styles.explanation, { color: theme.secondary, textAlign }]}>
            {choose("选择要发送联系人名片的对话", "Choose chats to share this contact card with")}
          </Text>
        </View>
      </View>
      <SearchField
        value={query}
        onChangeText={setQuery}
        placeholder={choose("搜索聊天或联系人", "Search chats or contacts")}
      />
      <Feedback {...action} success />
      <FlatList
        data={withChosen(targets, picked, keyOf)}
        keyExtractor={keyOf}
        extraData={[picked, action.busy, active]}
        keyboardShouldPersistTaps="handled"
        viewabilityConfig={viewabilityConfig}
        onViewableItemsChanged={onViewableItemsChanged}
        contentContainerStyle={s.listContent}
        ListEmptyComponent={
          <Empty
            icon="chat"
            title={choose("没有可转发的聊天", "No chats available")}
            detail={choose("请先添加联系人或打开一个聊天。", "Add a contact or open a chat first.")}
          />
        }
        renderItem={({ item }) => (
          <RowVisibility store={visibleKeys} id={item.key}>
            {(visible) => (
              <ShareChoice
                item={item}
                recipient={recipientOf(item)}
                title={item.title}
                originalTitle={item.originalTitle}
                avatarSize={44}
                readPhoto={active && visible}
                checked={picked.has(item.key)}
                disabled={action.busy || (picked.size >= MOST_TARGETS && !picked.has(item.key))}
                toggle={toggle}
              />
            )}
          </RowVisibility>
        )}
      />
      <View style={styles.bar}>
        <Action
          title={picked.size > 0 ? `${sendLabel} (${picked.size})` : sendLabel}
          disabled={!canSend}
          working={action.busy}
          onPress={send}
        />
      </View>
    </View>
  );
}

const keyOf = ({ key }: ShareTarget): string => key;

interface ContactShareOutcome {
  readonly sent: number;
  readonly failed: number;
}

type Session = Pick<SessionController, "snapshot" | "subscribe" | "openConversation" | "sendText">;

/** Sends the text to one target after another, also when the page is left. Another sign-in ends it. */
async function shareContactText(
  session: Session,
  text: string,
  targets: readonly ShareTarget[],
): Promise<ContactShareOutcome> {
  const { isCurrent } = bindSession(session);
  let sent = 0;
  let failed = 0;
  for (const target of targets) {
    await untilBack(session);
    if (!isCurrent()) break;
    try {
      const { id, recipient } =
        target.kind === "conversation"
          ? target.conversation
          : await againWhenBack(session, undefined, () =>
              session.openConversation({ kind: "user", id: target.contact.userId }),
            );
      const send = () => session.sendText({ conversationId: id, recipient, text });
      await sendThrough(session, undefined, send);
      sent += 1;
    } catch {
      // Counted: the page tells how many went out.
      failed += 1;
    }
  }
  return { sent, failed };
}

const styles = StyleSheet.create({
  contact: { alignItems: "center", gap: 14, paddingHorizontal: 20, paddingVertical: 14 },
  name: { fontSize: 17, lineHeight: 24, fontWeight: "600" },
  explanation: { fontSize: 13, lineHeight: 19 },
  bar: { paddingHorizontal: 20, paddingVertical: 12 },
});
