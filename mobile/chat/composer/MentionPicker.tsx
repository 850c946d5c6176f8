import { type RefObject, useDeferredValue, useEffect, useLayoutEffect, useState } from "react";
import { Pressable, ScrollView, StyleSheet, Text, View } from "react-native";
import { isGroupMemberPageChanged } from "../../../core/kernel/CoreError";
import { type GroupMention, mentionKey } from "../../../core/messages/mentionRecords";
import type { SessionController } from "../../../core/session/SessionController";
import type { GroupMember } from "../../../core/social/groupMembers";
import { GroupMentionSearch } from "../../../core/social/workflows/GroupMentionSearch";
import { textField } from "../../../platform/textField";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { useStore } from "../../ui/page/useStore";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { chosenByEnter, mentionChoices } from "./mentionChoices";

export interface NativeGroupMentionPickerProps {
  readonly session: Pick<SessionController, "listGroupMembers">;
  readonly groupId: string;
  readonly query: string;
  /** Names the search. */
  readonly queryKey: string;
  readonly selfId: string;
  readonly allowAll: boolean;
  /** All members of the group, if they are known: nobody is searched for then. */
  readonly members: readonly GroupMember[] | undefined;
  /** Gets what Enter does instead of sending. */
  readonly enter: RefObject<(() => void) | undefined>;
  /** Enter came before it was known whether this is a name. */
  readonly onUnknown: () => void;
  readonly onChoose: (target: GroupMention) => void;
  readonly onClose: () => void;
}

const TYPING_PAUSE_MS = 250;

/** Offers the members of a group for the "@" that is being typed. */
export function NativeGroupMentionPicker(props: NativeGroupMentionPickerProps) {
  const { session, groupId, query, queryKey, selfId, allowAll, onChoose, onClose } = props;
  const { members, enter, onUnknown } = props;
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  const [search] = useState(
    () => new GroupMentionSearch((request) => session.listGroupMembers(request)),
  );
  const answer = useStore(search);
  const found = members ? { key: queryKey, items: members, loading: false } : answer;
  const isKnown = members !== undefined;
  useEffect(() => {
    if (isKnown) return;
    const timer = setTimeout(() => void search.search(queryKey, groupId, query), TYPING_PAUSE_MS);
    return () => {
      clearTimeout(timer);
      search.clear();
    };
  }, [isKnown, search, queryKey, groupId, query]);

  const isStarted = found.key === queryKey;
  const { loading, error, nextCursor } = found;
  const allLabel = choose("所有人", "All members");
  const choices = isStarted ? mentionChoices(found, { selfId, allowAll, allLabel, query }) : [];
  // Drawing a hundred takes a slow phone longer than typing the next letter.
  const rows = useDeferredValue(choices, []);
  const meant = chosenByEnter(choices, query, allLabel);
  const meantKey = meant && mentionKey(meant);
  const isLooking = !isStarted || loading;
  useLayoutEffect(() => {
    if (meant) enter.current = () => onChoose(meant);
    else enter.current = isLooking && /^\S+$/.test(query) ? onUnknown : undefined;
  });
  return (
    <View style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.line }]}>
      <View style={[styles.header, { flexDirection: rowDirection }]}>
        <Text role="heading" style={[styles.title, { color: theme.text, textAlign }]}>
          {choose("提及成员", "Mention a member")}
        </Text>
        <TextButton title={choose("关闭", "Close")} onPress={onClose} />
      </View>
      <ScrollView style={styles.list} nestedScrollEnabled keyboardShouldPersistTaps="always">
        {rows.map((target) => (
          <MentionRow
            key={mentionKey(target)}
            target={target}
            marked={mentionKey(target) === meantKey && textField.hasKeys()}
            onPress={onChoose}
          />
        ))}
      </ScrollView>
      {isLooking ? (
        <Text aria-live="polite" style={[styles.note, { color: theme.secondary, textAlign }]}>
          {choose("正在查找成员…", "Finding members…")}
        </Text>
      ) : null}
      {isStarted && error !== undefined ? (
        <>
          <Text role="alert" style={[styles.note, { color: theme.danger, textAlign }]}>
            {isGroupMemberPageChanged(error)
              ? choose(
                  "群成员搜索目录已变化，请重新加载。",
                  "The group member directory changed. Reload the search.",
                )
              : choose(
                  "成员加载失败，请检查搜索词和连接后重试。",
                  "Could not load members. Check your search and connection, then retry.",
                )}
          </Text>
          <TextButton
            title={choose("重试", "Retry")}
            disabled={loading}
            onPress={() => void search.retry()}
          />
        </>
      ) : null}
      {isStarted && !loading && error === undefined && choices.length === 0 ? (
        <Text style={[styles.note, { color: theme.secondary, textAlign }]}>
          {choose("没有匹配的成员", "No matching members")}
        </Text>
      ) : null}
      {nextCursor === undefined ? null : (
        <TextButton
          title={choose("更多成员", "More members")}
          disabled={loading}
          onPress={() => void search.more()}
        />
      )}
    </View>
  );
}

interface MentionRowProps {
  readonly target: GroupMention;
  readonly marked: boolean;
  readonly onPress: (target: GroupMention) => void;
}

function MentionRow({ target, marked, onPress }: MentionRowProps) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  const allLabel = choose("所有人", "All members");
  const { userId, name, title, detail, label } =
    target.kind === "all"
      ? {
          userId: undefined,
          name: "@",
          title: allLabel,
          detail: choose("通知所有成员", "Notify every member"),
          label: allLabel,
        }
      : {
          userId: target.userId,
          name: target.displayName,
          title: target.displayName,
          detail: `ID · ${target.userId.slice(-12)}`,
          label: `${target.displayName}, ${target.userId}`,
        };
  return (
    <Pressable
      role="button"
      aria-label={label}
      onPress={() => onPress(target)}
      style={({ pressed }) => [
        styles.row,
        { flexDirection: rowDirection },
        (marked || pressed) && { backgroundColor: theme.field },
      ]}
    >
      <Avatar name={name} userId={userId} size={34} readEnabled={false} />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.name, { color: theme.text, textAlign }]}>
          {title}
        </Text>
        <Text numberOfLines={1} style={[styles.detail, { color: theme.secondary, textAlign }]}>
          {detail}
        </Text>
      </View>
    </Pressable>
  );
}

interface TextButtonProps {
  readonly title: string;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

function TextButton({ title, disabled = false, onPress }: TextButtonProps) {
  const theme = useTheme();
  return (
    <Pressable
      role="button"
      disabled={disabled}
      hitSlop={10}
      onPress={onPress}
      style={({ pressed }) => [styles.button, (pressed || disabled) && s.dim]}
    >
      <Text style={[styles.buttonText, { color: theme.accentText }]}>{title}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  card: {
    marginHorizontal: 12,
    marginBottom: 6,
    paddingVertical: 6,
    borderRadius: 18,
    borderWidth: 1,
    overflow: "hidden",
  },
  header: { minHeight: 36, paddingHorizontal: 2, alignItems: "center" },
  title: { flex: 1, paddingHorizontal: 12, fontSize: 14, lineHeight: 20, fontWeight: "600" },
  list: { maxHeight: 200 },
  row: { minHeight: 52, paddingHorizontal: 14, alignItems: "center", gap: 12 },
  texts: { flex: 1, minWidth: 0 },
  name: { fontSize: 15, lineHeight: 20 },
  detail: { fontSize: 12, lineHeight: 16 },
  note: { paddingHorizontal: 14, paddingVertical: 8, fontSize: 13, lineHeight: 18 },
  button: { minHeight: 34, paddingHorizontal: 12, justifyContent: "center", alignSelf: "center" },
  buttonText: { fontSize: 14, lineHeight: 20, fontWeight: "500" },
});
