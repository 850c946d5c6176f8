import {
  memo,
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
} from "react";
import { Keyboard, Pressable, StyleSheet, Text, type TextInput, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import {
  type ConversationSummary,
  draftGroupMentions,
  type GroupDetails,
} from "../../../core/index";
import { backButton } from "../../../platform/backButton";
import { useHeight } from "../../../platform/useHeight";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { useChatPage } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { ComposerDockBlur } from "../../ui/theme/ComposerBackdrop";
import { useReducedEffects } from "../../ui/theme/reducedEffects";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { ChatMemory } from "../state/ChatMemory";
import type { ComposerEvents } from "../state/ChatSending";
import { ComposerPanelFrame } from "./ComposerPanelFrame";
import { FluentEmojiPicker } from "./emoji/EmojiPicker";
import { ChatGlassPill } from "./GlassPill";
import { NativeGroupMentionPicker, NativeMentionTargets } from "./MentionPicker";
import { ReplyBar } from "./ReplyBar";
import { TextFieldPill } from "./TextFieldPill";
import { useDoubleTap } from "./useDoubleTap";
import { useEmojiPanel } from "./useEmojiPanel";
import { useFieldCaret } from "./useFieldCaret";
import { useMentionPicker } from "./useMentionPicker";
import { useReadyField } from "./useReadyField";

export { DraftRecoveryNotice } from "./DraftRecoveryNotice";

export interface ChatComposerProps {
  readonly conversation: Pick<ConversationSummary, "id" | "recipient">;
  readonly memory: Pick<ChatMemory, "drafts">;
  readonly group: GroupDetails | undefined;
  readonly groupWritable: boolean;
  readonly canSend: boolean;
  /** The person deleted this contact. */
  readonly deletedPeer: boolean;
  /** Nothing lies over the chat. */
  readonly mentionsVisible: boolean;
  /** Gets the function that closes the panels. */
  readonly closePickers: RefObject<(force?: boolean) => void>;
  /** The system's back button closes the panels. */
  readonly panelBackEnabled: boolean;
  readonly input: (field: TextInput | null) => void;
  readonly composerBlurTarget: RefObject<View | null>;
  /** The gap below the dock while no panel is open. */
  readonly closedComposerBottom: number;
  readonly setComposerDockHeight: (height: number) => void;
  readonly onPanelHeight: (height: number) => void;
  readonly busy: boolean;
  readonly events: ComposerEvents;
  /** The newest messages are out of sight. */
  readonly showLatest: boolean;
  /** The bar that takes the composer's place while messages are being selected. */
  readonly selectionActions?: ReactNode;
}

const MOST_RECOVERIES = 20;

/** The dock at the foot of a chat. It edits the draft; sending is the page's. */
export const ChatComposer = memo(function ChatComposer(props: ChatComposerProps) {
  const { conversation, memory, group, canSend, events, selectionActions, closePickers } = props;
  const { drafts } = memory;
  const { recipient } = conversation;
  const { session, user, active } = useChatPage();
  const { reduceMotion } = useReducedEffects();
  const { bottom } = useSafeAreaInsets();
  const draft = useStore(drafts);
  const field = useRef<TextInput>(null);
  const { input } = props;
  useLayoutEffect(() => {
    input(field.current);
    return () => input(null);
  }, [input]);

  const isSelecting = Boolean(selectionActions);
  const dock = useHeight(props.setComposerDockHeight);
  const canMention = recipient.kind === "group" && session.supportsGroupMentions;
  const caret = useFieldCaret(field, canMention);
  const emoji = useEmojiPanel(drafts, field, caret);
  const mention = useMentionPicker({
    conversationId: conversation.id,
    drafts,
    draft,
    caret,
    enabled: canMention && canSend && active && props.mentionsVisible && !emoji.isOpen,
    events,
  });

  const isFree = active && !isSelecting && props.mentionsVisible && !emoji.isOpen;
  const makeFieldReady = useReadyField(field, isFree);
  const isBlank = draft.text.trim() === "";
  const cannotSend =
    !canSend ||
    props.busy ||
    draft.pending !== undefined ||
    draft.recoveries.length >= MOST_RECOVERIES;
  const doubleTap = useDoubleTap(isBlank);
  const send = () => {
    if (isBlank || cannotSend) return;
    doubleTap.press();
    events.current?.send();
    makeFieldReady();
  };

  const latestEmoji = useLatest(emoji);
  useLayoutEffect(() => {
    closePickers.current = () => latestEmoji.current.close();
  }, [closePickers, latestEmoji]);
  const closesOnBack = props.panelBackEnabled && active && !isSelecting && emoji.isOpen;
  useEffect(() => {
    if (!closesOnBack) return;
    return backButton.subscribe(() => {
      latestEmoji.current.close();
      Keyboard.dismiss();
      return true;
    });
  }, [closesOnBack, latestEmoji]);
  const keyboardMoved = useCallback(
    (height: number, settled: boolean) => latestEmoji.current.keyboardMoved(height, settled),
    [latestEmoji],
  );
  const renderPanel = useCallback(
    () => (
      <FluentEmojiPicker
        bottomInset={bottom}
        onChoose={(chosen) => latestEmoji.current.insert(chosen)}
      />
    ),
    [bottom, latestEmoji],
  );

  return (
    <ComposerPanelFrame
      panel={emoji.isOpen && !isSelecting && active ? "emoji" : undefined}
      active={active}
      immediateClose={isSelecting || !active}
      reduceMotion={reduceMotion}
      onPanelHeight={props.onPanelHeight}
      onKeyboardState={keyboardMoved}
      dismissForPicker={emoji.dismissKeyboard}
      closedBottom={props.closedComposerBottom}
      renderPanel={renderPanel}
    >
      {props.showLatest ? <LatestButton onPress={() => events.current?.latest()} /> : null}
      {mention && !isSelecting ? (
        <NativeGroupMentionPicker
          key={mention.queryKey}
          session={session}
          groupId={recipient.id}
          query={mention.query}
          queryKey={mention.queryKey}
          selfId={user.openImUserId}
          allowAll={canNotifyAll(group)}
          onChoose={mention.choose}
          onClose={mention.close}
        />
      ) : null}
      <View {...dock}>
        <ComposerDockBlur
          blurTarget={props.composerBlurTarget}
          bottomInset={props.closedComposerBottom}
        />
        {isSelecting ? (
          <View style={styles.body}>{selectionActions}</View>
        ) : (
          <View style={[styles.body, styles.writing]}>
            {draft.reply ? (
              <ReplyBar reply={draft.reply} onCancel={() => drafts.setReply(undefined)} />
            ) : null}
            <WritingNotice {...props} />
            {draft.mentionSpans ? (
              <NativeMentionTargets mentions={draftGroupMentions(draft.text, draft.mentionSpans)} />
            ) : null}
            <InputRow>
              <TextFieldPill
                text={draft.text}
                field={field}
                emojiOpen={emoji.isOpen}
                onChange={drafts.setText}
                onSelect={(range) => {
                  caret.track(range);
                  emoji.fieldSelected(range);
                }}
                onFocus={emoji.fieldFocused}
                onSubmit={send}
                onToggleEmoji={doubleTap.unlessSecond(emoji.toggle)}
              />
              {isBlank ? null : <SendButton disabled={cannotSend} onPress={send} />}
            </InputRow>
          </View>
        )}
      </View>
    </ComposerPanelFrame>
  );
});

const canNotifyAll = (group: GroupDetails | undefined) => {
  const role = group?.selfMember?.role;
  return role === "owner" || role === "admin";
};

/** Why nothing can be written here. */
function WritingNotice({ deletedPeer, group, groupWritable }: ChatComposerProps) {
  const theme = useTheme();
  const { choose, t, textAlign } = useLocale();
  const reason = deletedPeer
    ? choose(
        "已删除该好友，添加好友后可继续聊天。",
        "Contact deleted. Add as a friend again to chat.",
      )
    : group && !groupWritable
      ? t("当前无法在此群发送消息。请查看群资料。")
      : undefined;
  if (!reason) return null;
  return (
    <ChatGlassPill radius={18} style={styles.notice}>
      <Text aria-live="polite" style={[styles.noticeText, { color: theme.text, textAlign }]}>
        {reason}
      </Text>
    </ChatGlassPill>
  );
}

function InputRow({ children }: { readonly children: ReactNode }) {
  const { rowDirection } = useLocale();
  return <View style={[styles.row, { flexDirection: rowDirection }]}>{children}</View>;
}

interface SendButtonProps {
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function SendButton({ disabled, onPress }: SendButtonProps) {
  const theme = useTheme();
  const { t } = useLocale();
  return (
    <Pressable
      role="button"
      aria-label={t("发送消息")}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [disabled && styles.disabled, pressed && s.dim]}
    >
      <ChatGlassPill radius={22} interactive tintColor={theme.accent} style={styles.round}>
        <NativeIcon name="send" size={21} color={theme.onAccent} />
      </ChatGlassPill>
    </Pressable>
  );
}

function LatestButton({ onPress }: { readonly onPress: () => void }) {
  const theme = useTheme();
  const { choose, rtl } = useLocale();
  return (
    <Pressable
      role="button"
      aria-label={choose("返回最新消息", "Latest Messages")}
      onPress={onPress}
      style={({ pressed }) => [
        styles.latest,
        { alignSelf: rtl ? "flex-start" : "flex-end" },
        pressed && s.dim,
      ]}
    >
      <ChatGlassPill radius={22} interactive style={styles.round}>
        <NativeIcon name="arrow-down" size={21} color={theme.text} />
      </ChatGlassPill>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  body: { paddingTop: 6 },
  writing: { paddingHorizontal: 12, gap: 8 },
  notice: { paddingHorizontal: 14, paddingVertical: 9 },
  noticeText: { fontSize: 13, lineHeight: 19 },
  row: { alignItems: "flex-end", gap: 10 },
  round: { width: 44, height: 44, alignItems: "center", justifyContent: "center" },
  disabled: { opacity: 0.4 },
  latest: { marginHorizontal: 24, marginBottom: 8 },
});
