import { createContext, memo, type ReactNode, useContext } from "react";
import { Keyboard, Pressable, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { ImRecipient } from "../../core/messages/recipient";
import { FittedText } from "../../platform/FittedText";
import { Gradient } from "../../platform/Gradient";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar } from "../ui/Avatar";
import { NavigationGlyph } from "../ui/icons/NavigationGlyph";
import { useChatPage } from "../ui/page/productContext";
import { useKeptWhileAway } from "../ui/page/useKeptWhileAway";
import { decoration } from "../ui/theme/hidden";
import { useTextsAlone } from "../ui/theme/narrowWindow";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { ChatGlassPill } from "./composer/GlassPill";
import { CHAT_HEADER_HEIGHT } from "./state/chatLayout";

/** How many unread messages wait in the other chats. */
export const ChatUnreadContext = createContext(0);

export interface ChatHeaderProps {
  readonly recipient: ImRecipient;
  /** The own name of the person or group. */
  readonly originalTitle: string;
  /** The name that this person gave it, if any. */
  readonly chatTitle: string;
  readonly chatSubtitle: string;
  /** Present while messages are being selected. */
  readonly selectedCount?: number | undefined;
  readonly readPeerDetails: boolean;
  readonly onCancel: () => void;
}

/** Floats over the top of the chat. */
export const ChatHeader = memo(function ChatHeader(props: ChatHeaderProps) {
  const { top } = useSafeAreaInsets();
  const { rowDirection } = useLocale();
  return (
    <View style={styles.header}>
      <HeaderShade height={top + 30} />
      <View
        style={[
          styles.row,
          { flexDirection: rowDirection, minHeight: top + CHAT_HEADER_HEIGHT, paddingTop: top },
        ]}
      >
        {props.selectedCount === undefined ? (
          <ChatControls {...props} />
        ) : (
          <SelectionControls count={props.selectedCount} onCancel={props.onCancel} />
        )}
      </View>
    </View>
  );
});

function HeaderShade({ height }: { readonly height: number }) {
  const { dark } = useTheme();
  const colors = dark
    ? ["rgba(8,6,5,0.84)", "rgba(8,6,5,0.38)", "rgba(8,6,5,0)"]
    : ["rgba(252,249,246,0.9)", "rgba(252,249,246,0.42)", "rgba(252,249,246,0)"];
  return (
    <View {...decoration} style={[styles.shade, { height }]}>
      <Gradient colors={colors} stops={[0, 0.55, 1]} style={StyleSheet.absoluteFill} />
    </View>
  );
}

function SelectionControls({
  count,
  onCancel,
}: {
  readonly count: number;
  readonly onCancel: () => void;
}) {
  const theme = useTheme();
  const { t, choose } = useLocale();
  const textsAlone = useTextsAlone();
  return (
    <>
      <Control label={t("取消")} onPress={onCancel}>
        <ChatGlassPill radius={21} style={[styles.round, styles.wide]}>
          <Text style={[styles.cancel, { color: theme.text }]}>{t("取消")}</Text>
        </ChatGlassPill>
      </Control>
      {/* The bar below counts them too. */}
      {textsAlone ? null : (
        <>
          <View style={styles.middle}>
            <ChatGlassPill radius={22} style={styles.title}>
              <Text numberOfLines={1} style={[styles.name, { color: theme.text }]}>
                {choose("已选 {value0} 条", "{value0} selected", { value0: count })}
              </Text>
            </ChatGlassPill>
          </View>
          <View style={styles.round} />
        </>
      )}
    </>
  );
}

function ChatControls({
  recipient,
  originalTitle,
  chatTitle,
  chatSubtitle,
  readPeerDetails,
}: ChatHeaderProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  const { push } = useChatPage();
  const textsAlone = useTextsAlone();
  const { kind, id } = recipient;
  const openProfile = () =>
    push(
      kind === "group"
        ? { kind: "group", groupId: id }
        : { kind: "contact", contact: { userId: id, displayName: originalTitle } },
    );
  const peer = kind === "group" ? { groupId: id } : { userId: id };
  return (
    <>
      <ChatBackButton />
      <View role="heading" aria-level={1} style={styles.middle}>
        <Control onPress={openProfile}>
          <ChatGlassPill radius={22} style={[styles.title, textsAlone && styles.tight]}>
            <Text numberOfLines={1} style={[styles.name, { color: theme.text }]}>
              {chatTitle}
            </Text>
            <ChatStatus text={chatSubtitle} isHere={readPeerDetails} />
          </ChatGlassPill>
        </Control>
      </View>
      {/* The title leads there too. */}
      {textsAlone ? null : (
        <Control label={choose("聊天资料", "Chat Info")} onPress={openProfile}>
          <Avatar name={originalTitle} size={42} readEnabled={readPeerDetails} {...peer} />
        </Control>
      )}
    </>
  );
}

interface ChatStatusProps {
  readonly text: string;
  readonly isHere: boolean;
}

function ChatStatus({ text, isHere }: ChatStatusProps) {
  const theme = useTheme();
  const shown = useKeptWhileAway(text || undefined, isHere);
  if (!shown) return null;
  return (
    <FittedText smallest={0.75} style={[styles.status, { color: theme.secondary }]}>
      {shown}
    </FittedText>
  );
}

export function ChatBackButton() {
  const theme = useTheme();
  const { t, rtl, rowDirection } = useLocale();
  const { back } = useChatPage();
  const unread = useContext(ChatUnreadContext);
  const leave = () => {
    Keyboard.dismiss();
    back();
  };
  return (
    <Control label={t("返回")} onPress={leave}>
      <ChatGlassPill
        radius={21}
        style={[styles.round, { flexDirection: rowDirection }, unread > 0 && styles.wide]}
      >
        <NavigationGlyph
          name={rtl ? "chevron-right" : "chevron-left"}
          size={20}
          color={theme.text}
        />
        {unread > 0 ? (
          <View style={[styles.badge, { backgroundColor: theme.text }]}>
            <Text style={[styles.count, { color: theme.background }]}>
              {unread > 99 ? "99+" : unread}
            </Text>
          </View>
        ) : null}
      </ChatGlassPill>
    </Control>
  );
}

interface ControlProps {
  readonly label?: string;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

function Control({ label, onPress, children }: ControlProps) {
  return (
    <Pressable
      role="button"
      {...(label !== undefined && { "aria-label": label })}
      hitSlop={6}
      onPress={onPress}
      style={({ pressed }) => [styles.control, pressed && s.dim]}
    >
      {children}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  header: { position: "absolute", top: 0, left: 0, right: 0, zIndex: 5, pointerEvents: "box-none" },
  shade: { position: "absolute", top: 0, left: 0, right: 0, pointerEvents: "none" },
  row: { alignItems: "center", gap: 8, paddingHorizontal: 12, pointerEvents: "box-none" },
  middle: { flex: 1, minWidth: 0, alignItems: "center", pointerEvents: "box-none" },
  control: { maxWidth: "100%" },
  round: { minWidth: 42, minHeight: 42, alignItems: "center", justifyContent: "center", gap: 4 },
  wide: { paddingHorizontal: 11 },
  title: { minHeight: 44, paddingHorizontal: 18, justifyContent: "center" },
  tight: { paddingHorizontal: 10 },
  name: { fontSize: 16, lineHeight: 21, fontWeight: "600", textAlign: "center" },
  status: { fontSize: 12, lineHeight: 16, textAlign: "center" },
  cancel: { fontSize: 15, lineHeight: 20, fontWeight: "500" },
  badge: {
    minWidth: 20,
    height: 20,
    borderRadius: 10,
    paddingHorizontal: 6,
    alignItems: "center",
    justifyContent: "center",
  },
  count: { fontSize: 12, lineHeight: 16, fontWeight: "700" },
});
