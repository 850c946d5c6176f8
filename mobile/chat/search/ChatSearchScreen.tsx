import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import {
  ActivityIndicator,
  FlatList,
  Keyboard,
  StyleSheet,
  Text,
  type TextInput,
  View,
} from "react-native";
import { selectMessageTime } from "../../../core/i18n/messageTime";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { findSnapshotConversation } from "../../../core/messages/chats/snapshotConversations";
import { type ChatSearchHit, createChatSearch } from "../../../core/session/chat/chatSearch";
import { keyboard } from "../../../platform/keyboard";
import { textField } from "../../../platform/textField";
import { useLocale } from "../../i18n/LocaleContext";
import { useChatOrganization } from "../../product/folders/OrganizationProvider";
import { Action } from "../../ui/Action";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { SearchField } from "../../ui/lists/SearchField";
import { useProduct } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { useToday } from "../../ui/page/useToday";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { HistorySearch } from "./HistorySearch";
import { SearchResultRow } from "./SearchResultRow";

export interface ChatSearchScreenProps {
  readonly conversation: ConversationSummary;
}

const TYPING_PAUSE_MS = 220;
const KEYBOARD_MS = 260;
const NOTHING: readonly ChatSearchHit[] = [];

/** Finds texts in one chat. */
export function ChatSearchScreen({ conversation }: ChatSearchScreenProps) {
  const { ready, active, session, snapshot, user, openChat, back } = useProduct();
  const { id, recipient } = conversation;
  const { generation, scope, messages, conversations, messageDeletionRevision } = snapshot;
  const theme = useTheme();
  const { choose, language, rowDirection, textAlign } = useLocale();
  const organization = useChatOrganization();
  const sourceTitle = findSnapshotConversation(conversations, id)?.title ?? conversation.title;
  const title = organization.title(recipient, sourceTitle);

  const field = useRef<TextInput>(null);
  useEffect(() => {
    if (field.current) textField.focus(field.current);
  }, []);
  const [query, setQuery] = useState("");
  const keyword = query.trim();
  const scopeKey = scope?.scopeKey;
  // After a deletion the history is read anew.
  const history = useMemo(
    () => new HistorySearch(session, id),
    [session, id, generation, messageDeletionRevision],
  );
  useEffect(() => () => history.stop(), [history]);
  const pass = useStore(history);
  const { busy, done, failed } = pass;

  const canStart = keyword !== "" && !done && !busy;
  const isWaiting = canStart && ready && active && !failed;
  // Each key starts the wait anew.
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => void history.pass(), TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [history, isWaiting, keyword]);
  const startPass = () => {
    if (ready && active) void history.pass();
  };

  // Another login begins with nothing known.
  const search = useMemo(
    () => (scopeKey === undefined ? undefined : createChatSearch(scopeKey, id, choose)),
    [scopeKey, generation, id, choose],
  );
  const results = (keyword !== "" && search?.(messages, keyword)) || NOTHING;
  const needle = useMemo(
    () => ({ lower: keyword.toLowerCase(), length: keyword.length }),
    [keyword],
  );
  // Its memory lasts as long as the login and the chat.
  const today = useToday();
  const timeOf = useMemo(() => selectMessageTime(language), [language, generation, id, today]);
  const jump = useJump((messageId) => openChat(conversation, messageId));

  const canSearchOlder = HistorySearch.hasMore(pass);
  const row = ({ message, displayText, at }: ChatSearchHit, index: number) => {
    const isOwn = message.senderId === user.openImUserId;
    return (
      <SearchResultRow
        id={message.clientMsgId}
        senderId={message.senderId}
        senderName={isOwn ? choose("你", "You") : message.senderName || title}
        avatarName={isOwn ? user.displayName : message.senderName || sourceTitle}
        active={active}
        timeText={timeOf(message)}
        divider={index > 0}
        text={displayText}
        at={at}
        needle={needle}
        jump={jump}
      />
    );
  };
  return (
    <View style={s.screen}>
      <Header
        title={choose("查找聊天内容", "Search Chat")}
        subtitle={title}
        literalSubtitle
        back={back}
      />
      <View style={styles.underHeader} />
      <SearchField
        inputRef={field}
        value={query}
        onChangeText={setQuery}
        placeholder={choose("搜索文字消息", "Search text messages")}
        onSearch={() => {
          Keyboard.dismiss();
          if (canStart) startPass();
        }}
      />
      <Feedback
        readError={
          failed
            ? choose("历史消息加载失败，请重试。", "History could not load. Please try again.")
            : undefined
        }
        onRetry={startPass}
        busy={busy}
      />
      {keyword !== "" && (busy || results.length > 0) ? (
        <View style={[styles.status, { flexDirection: rowDirection }]}>
          {busy ? <ActivityIndicator size="small" color={theme.secondary} /> : null}
          <Text
            aria-live="polite"
            style={[styles.statusText, { color: theme.secondary, textAlign }]}
          >
            {busy
              ? choose("正在搜索历史消息…", "Searching history…")
              : choose("找到 {value0} 条匹配记录", "Found {value0} matches", {
                  value0: results.length,
                })}
          </Text>
        </View>
      ) : null}
      <FlatList
        data={results}
        keyExtractor={({ message }) => message.clientMsgId}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
        contentContainerStyle={s.listContent}
        renderItem={({ item, index }) => row(item, index)}
        ListEmptyComponent={
          keyword === "" ? (
            <Empty
              icon="search"
              title={choose("搜索聊天记录", "Search Chat History")}
              detail={choose(
                "输入关键词，查找此对话中的历史文字消息。",
                "Enter a keyword to search text messages in this chat.",
              )}
            />
          ) : busy || failed ? null : (
            <Empty
              icon="search"
              title={choose("没有找到相关消息", "No Matching Messages")}
              {...(canSearchOlder && {
                detail: choose(
                  "已搜索最近消息，可继续搜索更早记录。",
                  "Searched recent messages. Continue to search earlier history.",
                ),
              })}
            />
          )
        }
        ListFooterComponent={
          keyword !== "" && canSearchOlder && done && !busy ? (
            <Action
              title={choose("继续搜索更早记录", "Search earlier history")}
              secondary
              disabled={!ready}
              onPress={startPass}
            />
          ) : null
        }
      />
    </View>
  );
}

/** Leaves the page once the keyboard is gone, so that the chat does not open half covered. */
function useJump(open: (messageId: string) => void) {
  const latestOpen = useLatest(open);
  const cancel = useRef<() => void>(undefined);
  useEffect(() => () => cancel.current?.(), []);
  return useCallback(
    (messageId: string) => {
      cancel.current?.();
      if (keyboard.height() === 0) {
        latestOpen.current(messageId);
        return;
      }
      const leave = () => {
        cancel.current?.();
        latestOpen.current(messageId);
      };
      const timer = setTimeout(leave, KEYBOARD_MS);
      const unsubscribe = keyboard.subscribe((height) => {
        if (height === 0) leave();
      });
      cancel.current = () => {
        clearTimeout(timer);
        unsubscribe();
        cancel.current = undefined;
      };
      Keyboard.dismiss();
    },
    [latestOpen],
  );
}

const styles = StyleSheet.create({
  underHeader: { height: 8 },
  status: { minHeight: 28, paddingHorizontal: 20, alignItems: "center", gap: 8 },
  statusText: { flex: 1, fontSize: 13, lineHeight: 18 },
});
