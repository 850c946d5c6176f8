import { useEffect, useState } from "react";
import { FlatList, Keyboard, StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { invitationShareResultLabel } from "../../../core/i18n/messageTexts";
import { CoreError } from "../../../core/kernel/CoreError";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type {
  GroupInvitation,
  InvitationShareResult,
} from "../../../core/social/contacts/groupInvitationLink";
import {
  MAX_SHARED_CHATS,
  shareGroupInvitation,
} from "../../../core/social/workflows/shareGroupInvitation";
import { useDirectoryAction } from "../../groups/useDirectoryAction";
import { useLocale } from "../../i18n/LocaleContext";
import { useOrganizationDirectory } from "../../product/folders/OrganizationProvider";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { ModalWindow } from "../../ui/feedback/ModalWindow";
import { SearchField } from "../../ui/lists/SearchField";
import { usePage } from "../../ui/lists/usePage";
import { KeyboardSpace } from "../../ui/page/KeyboardSpace";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { useTheme } from "../../ui/theme/ThemeContext";
import { ShareChoice, withChosen } from "./ShareChoice";

export interface GroupShareChooserProps {
  readonly invitation: GroupInvitation;
  /** The group can be shared now. */
  readonly isOpen: boolean;
  readonly readError: string;
  readonly retryRead: () => void;
  readonly onClose: () => void;
  /** Every chat has got the invitation. */
  readonly onShared: () => void;
}

const PAGE = 30;
const LONGEST_QUERY = 64;
const TYPING_MS = 250;

/** Asks which chats get the invitation, sends it, and tells how each of them went. */
export function GroupShareChooser(props: GroupShareChooserProps) {
  const { invitation, isOpen, readError, onClose } = props;
  const { session, ready } = useProduct();
  const { choose, language, textAlign } = useLocale();
  const theme = useTheme();
  const { height } = useWindowDimensions();
  const { title } = useOrganizationDirectory();
  const action = useAction();
  const [typed, setTyped] = useState("");
  const query = useSettled(typed.trim());
  const [picked, setPicked] = useState<ReadonlyMap<string, ConversationSummary>>(new Map());
  const [started, setStarted] = useState(false);
  const [results, setResults] = useState<ReadonlyMap<string, InvitationShareResult>>(new Map());
  const page = useChats(query, invitation.presentation, isOpen && !started);

  const toggle = useDirectoryAction((chat: ConversationSummary) =>
    setPicked((before) => {
      const after = new Map(before);
      if (!after.delete(chat.id) && after.size < MAX_SHARED_CHATS) after.set(chat.id, chat);
      return after;
    }),
  );
  const canSend = isOpen && !started && picked.size > 0 && !action.busy;
  const send = () => {
    if (!canSend) return;
    void action.run(
      async () => {
        Keyboard.dismiss();
        setStarted(true);
        try {
          return await shareGroupInvitation(session, invitation, [...picked.values()], (result) =>
            setResults((before) => new Map(before).set(result.conversationId, result)),
          );
        } catch (failure) {
          // Nothing was sent: it can be tried again from here.
          const isRepeatable =
            failure instanceof CoreError && failure.code === "GROUP_INVITATION_READ_FAILED";
          if (isRepeatable) setStarted(false);
          throw failure;
        }
      },
      (sent) => {
        if (sent.every(({ status }) => status === "confirmed")) props.onShared();
      },
    );
  };

  // Nobody has to wait for the line here: what is left goes out when it is back.
  const close = () => {
    if (!action.busy || !ready) onClose();
  };
  const heading = choose("选择对话", "Choose a chat");
  const isTyping = typed.trim() !== query;
  return (
    <ModalWindow visible label={heading} shade="#0006" style={styles.window} onClose={close}>
      <View
        accessibilityViewIsModal
        style={[styles.card, { backgroundColor: theme.dark ? "#1b1817" : theme.surface }]}
      >
        <GlassMaterial tone="card" radius={24} />
        <Text role="heading" style={[styles.title, { color: theme.text, textAlign }]}>
          {heading}
        </Text>
        {started ? null : (
          <View style={styles.inset}>
            <SearchField
              inCard
              value={typed}
              onChangeText={(text) => setTyped(text.slice(0, LONGEST_QUERY))}
              placeholder={choose("搜索对话", "Search chats")}
            />
          </View>
        )}
        <FlatList
          data={started || page.loaded ? withChosen(started ? [] : page.items, picked, idOf) : []}
          keyExtractor={idOf}
          extraData={[picked, results, started, action.busy, isTyping]}
          keyboardShouldPersistTaps="handled"
          // Always as high: "Send" would come under a finger that is on its way to a chat.
          style={{ minHeight: 100, height: height * 0.42 }}
          onEndReachedThreshold={0.4}
          onEndReached={() => {
            if (!started && !page.busy && !page.error) void page.more();
          }}
          renderItem={({ item }) => {
            const result = results.get(item.id);
            const checked = picked.has(item.id);
            return (
              <ShareChoice
                item={item}
                recipient={item.recipient}
                title={title(item.recipient, item.title)}
                originalTitle={item.title}
                result={result && invitationShareResultLabel(result, language)}
                avatarSize={36}
                readPhoto
                checked={checked}
                disabled={
                  isTyping ||
                  action.busy ||
                  started ||
                  (!checked && picked.size >= MAX_SHARED_CHATS)
                }
                toggle={toggle}
              />
            );
          }}
          ListEmptyComponent={
            page.loaded && !page.busy && !page.error ? (
              <Text style={[styles.note, { color: theme.secondary }]}>
                {choose("没有找到聊天", "No Chats Found")}
              </Text>
            ) : null
          }
        />
        {started ? null : (
          <>
            {page.error ? (
              <>
                <Text role="alert" style={[styles.note, { color: theme.danger }]}>
                  {page.error}
                </Text>
                <Action
                  title={choose("重新加载", "Reload")}
                  secondary
                  onPress={() => void page.retry()}
                />
              </>
            ) : null}
            {ready ? (
              <Feedback readError={readError} onRetry={props.retryRead} />
            ) : (
              <Text style={[styles.note, { color: theme.secondary }]}>
                {choose("等待恢复连接后发送", "Reconnect to send")}
              </Text>
            )}
          </>
        )}
        <View style={styles.inset}>
          <Action
            title={`${choose("发送", "Send")} (${picked.size})`}
            disabled={!canSend}
            working={action.busy}
            onPress={send}
          />
        </View>
        {action.error ? (
          <Text role="alert" style={[styles.note, { color: theme.danger }]}>
            {action.error}
          </Text>
        ) : null}
      </View>
      <KeyboardSpace />
    </ModalWindow>
  );
}

const idOf = ({ id }: ConversationSummary): string => id;

/** The text once nobody has typed for a moment. */
function useSettled(text: string): string {
  const [settled, setSettled] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), TYPING_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return settled;
}

/** The server's chats page by page; a search begins with those that are loaded already. */
function useChats(query: string, presentation: string, enabled: boolean) {
  const { session, snapshot } = useProduct();
  const { language } = useLocale();
  const { title } = useOrganizationDirectory();
  const { generation, scope, conversations } = snapshot;
  return usePage<ConversationSummary>(
    async (cursor) => {
      const page = await session.listConversations({
        limit: PAGE,
        ...(cursor !== undefined && { cursor }),
        ...(query && { query }),
      });
      if (!query || cursor !== undefined) return page;
      const wanted = query.toLocaleLowerCase(language);
      const loaded = conversations.filter(({ recipient, title: name }) =>
        title(recipient, name).toLocaleLowerCase(language).includes(wanted),
      );
      return { ...page, items: [...loaded, ...page.items] };
    },
    idOf,
    JSON.stringify([scope?.scopeKey, generation, presentation, query]),
    enabled,
  );
}

const styles = StyleSheet.create({
  window: { justifyContent: "center", paddingHorizontal: 20 },
  card: {
    width: "100%",
    maxWidth: 420,
    borderRadius: 24,
    overflow: "hidden",
    paddingTop: 18,
    paddingBottom: 14,
    gap: 10,
  },
  inset: { marginHorizontal: 16 },
  title: { marginHorizontal: 20, fontSize: 18, lineHeight: 25, fontWeight: "600" },
  note: { marginHorizontal: 20, fontSize: 14, lineHeight: 20, textAlign: "center" },
});
