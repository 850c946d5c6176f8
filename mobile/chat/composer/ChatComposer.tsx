import {
  memo,
  type ReactNode,
  type RefObject,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { Dimensions, Keyboard, StyleSheet, type TextInput, View } from "react-native";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { draftGroupMentions } from "../../../core/messages/mentionSpans";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { useHeight } from "../../../platform/useHeight";
import { useLocale } from "../../i18n/LocaleContext";
import { useCloseOnBack } from "../../ui/feedback/useCloseOnBack";
import { useChatPage } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { ComposerDockBlur } from "../../ui/theme/ComposerBackdrop";
import { useReducedEffects } from "../../ui/theme/reducedEffects";
import type { ChatMemory } from "../state/ChatMemory";
import type { ComposerEvents } from "../state/ChatSending";
import { isHeldUp, type NativeDraftStore, type TextDraft } from "../state/NativeDraftStore";
import { HoldVoiceButton } from "../voice/HoldVoiceButton";
import { ComposerPanelFrame } from "./ComposerPanelFrame";
import { AttachmentsButton, LatestButton, SendButton } from "./DockButtons";
import { fieldHeight } from "./inputHeights";
import { NativeGroupMentionPicker } from "./MentionPicker";
import { CameraSheet } from "./media/CameraSheet";
import { NativeMentionTargets } from "./mentionChips";
import { ReplyBar } from "./ReplyBar";
import { TextFieldPill } from "./TextFieldPill";
import { useComposerMedia } from "./useComposerMedia";
import { useComposerPanels } from "./useComposerPanels";
import { useFieldCaret } from "./useFieldCaret";
import { useMentionPicker } from "./useMentionPicker";
import { useReadyField } from "./useReadyField";
import { WritingNotice } from "./WritingNotice";

export interface ChatComposerProps {
  readonly conversation: Pick<ConversationSummary, "id" | "recipient">;
  readonly memory: Pick<ChatMemory, "drafts" | "media">;
  readonly group: GroupDetails | undefined;
  readonly groupWritable: boolean;
  readonly canSend: boolean;
  /** Media may be sent here, as soon as there is a connection. */
  readonly maySendMedia: boolean;
  readonly canSendMedia: boolean;
  /** The person deleted this contact. */
  readonly deletedPeer: boolean;
  /** Nothing lies over the chat. */
  readonly mentionsVisible: boolean;
  /** Gets the function that closes the panels. */
  readonly closePickers: RefObject<() => void>;
  /** The system's back button closes the panels. */
  readonly panelBackEnabled: boolean;
  readonly input: (field: TextInput | null) => void;
  readonly composerBlurTarget: RefObject<View | null>;
  /** The gap below the dock while no panel is open. */
  readonly closedComposerBottom: number;
  readonly setComposerDockHeight: (height: number) => void;
  readonly onPanelHeight: (height: number) => void;
  readonly events: ComposerEvents;
  /** The newest messages are out of sight. */
  readonly showLatest: boolean;
  /** The bar that takes the composer's place while messages are being selected. */
  readonly selectionActions?: ReactNode;
}

const SIDE = 12;
/** A narrower row has the field above its buttons: beside them one would not see what one types. */
const ROOM_BESIDE_BUTTONS = 260;

/** The dock at the foot of a chat. It edits the draft; sending is the page's. */
export const ChatComposer = memo(function ChatComposer(props: ChatComposerProps) {
  const { conversation, memory, group, canSend, maySendMedia, canSendMedia, events } = props;
  const { selectionActions, closePickers } = props;
  const { drafts, media } = memory;
  const { recipient } = conversation;
  const { session, user, active, preferences } = useChatPage();
  const { reduceMotion } = useReducedEffects();
  const mediaDraft = useStore(media, media.getTimelineSnapshot);
  // Told a moment later, and hardly ever otherwise: the dock need not be drawn twice for it.
  const [rowWidth, setRowWidth] = useState(() => Dimensions.get("window").width - 2 * SIDE);
  const field = useRef<TextInput>(null);
  const { input } = props;
  useLayoutEffect(() => {
    input(field.current);
    return () => input(null);
  }, [input]);

  const isSelecting = Boolean(selectionActions);
  const dock = useHeight(props.setComposerDockHeight);
  const canMention = recipient.kind === "group" && session.supportsGroupMentions;
  const draft = useStore(
    drafts,
    useMemo(() => selectDockDraft(drafts, canMention), [drafts, canMention]),
  );
  const caret = useFieldCaret(field, canMention);
  const panels = useComposerPanels(drafts, mediaDraft !== undefined, field, caret);
  const mention = useMentionPicker({
    conversation,
    drafts,
    draft,
    caret,
    enabled:
      canMention &&
      (!group || props.groupWritable) &&
      active &&
      props.mentionsVisible &&
      !panels.isOpen,
    events,
  });
  /** What Enter does instead of sending, while a member is being mentioned. */
  const enter = useRef<() => void>(undefined);

  const latestPanels = useLatest(panels);
  const { openPanel, heldUpId, renderPanel, sendRecording, isSending } = useComposerMedia({
    conversation,
    media,
    group,
    maySend: maySendMedia,
    canSend: canSendMedia,
    panels: latestPanels,
    mode: panels.mediaMode,
    events,
  });
  const panel = panels.isEmojiOpen ? "emoji" : openPanel;

  const isFree = active && !isSelecting && props.mentionsVisible && !panel;
  const makeFieldReady = useReadyField(field, isFree);
  const hasText = !isBlank(draft);
  const send = () => {
    if (!hasText || !canSend || isHeldUp(drafts.getSnapshot())) return;
    events.current?.send();
    makeFieldReady();
  };

  const submit = useLatest(() => (mention && enter.current ? enter.current() : send()));

  useLayoutEffect(() => {
    closePickers.current = () => latestPanels.current.close();
  }, [closePickers, latestPanels]);
  useCloseOnBack(
    () => {
      panels.close();
      Keyboard.dismiss();
    },
    props.panelBackEnabled && active && !isSelecting && panels.isOpen,
  );
  const keyboardMoved = useCallback(
    (height: number, settled: boolean) => latestPanels.current.keyboardMoved(height, settled),
    [latestPanels],
  );

  const isNarrow = rowWidth < ROOM_BESIDE_BUTTONS;
  const attachmentsButton = (
    <AttachmentsButton
      working={isSending}
      disabled={!canSendMedia}
      onPress={panels.toggleAttachments}
    />
  );

  // What is held up is told of, whatever panel is open. One may go on writing then.
  useLayoutEffect(() => {
    if (heldUpId !== undefined) latestPanels.current.close();
  }, [latestPanels, heldUpId]);
  return (
    <ComposerPanelFrame
      panel={isSelecting || !active ? undefined : panel}
      active={active}
      immediateClose={isSelecting || !active}
      reduceMotion={reduceMotion}
      onPanelHeight={props.onPanelHeight}
      onKeyboardState={keyboardMoved}
      dismissForPicker={panels.dismissKeyboard}
      closedBottom={props.closedComposerBottom}
      renderPanel={renderPanel}
    >
      {active ? <CameraSheet /> : null}
      {props.showLatest ? <LatestButton onPress={() => events.current?.latest()} /> : null}
      {mention && !isSelecting ? (
        <NativeGroupMentionPicker
          session={session}
          groupId={recipient.id}
          query={mention.query}
          queryKey={mention.queryKey}
          selfId={user.openImUserId}
          allowAll={canNotifyAll(group)}
          members={mention.members}
          enter={enter}
          onUnknown={mention.endWord}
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
            <WritingNotice
              deletedPeer={props.deletedPeer}
              group={group}
              groupWritable={props.groupWritable}
            />
            {draft.mentionSpans ? (
              <NativeMentionTargets mentions={draftGroupMentions(draft.text, draft.mentionSpans)} />
            ) : null}
            <InputRow onWidth={setRowWidth} wraps={isNarrow}>
              {isNarrow ? null : attachmentsButton}
              <TextFieldPill
                fillsLine={isNarrow}
                drafts={drafts}
                field={field}
                emojiOpen={panels.isEmojiOpen}
                onSelect={(range) => {
                  caret.track(range);
                  panels.fieldSelected(range);
                }}
                onFocus={panels.fieldFocused}
                onSubmit={() => submit.current()}
                onToggleEmoji={panels.toggleEmoji}
              />
              {isNarrow ? attachmentsButton : null}
              {!hasText ? (
                <HoldVoiceButton
                  width={isNarrow ? rowWidth : Math.max(44, rowWidth - 48)}
                  height={fieldHeight(preferences.messageSize)}
                  allowed={maySendMedia && active && panels.mediaMode === undefined}
                  // People say one thing after another: behind what goes well the next one waits its turn.
                  disabled={!canSendMedia || openPanel === "draft"}
                  onRecorded={sendRecording}
                />
              ) : (
                <DraftButton drafts={drafts} canSend={canSend} onPress={send} />
              )}
            </InputRow>
          </View>
        )}
      </View>
    </ComposerPanelFrame>
  );
});

/**
 * Stays the same while letters are added to a text, and while one is on its way: only the field and the button follow
 * these. Mentions need every letter.
 */
function selectDockDraft(drafts: NativeDraftStore, canMention: boolean): () => TextDraft {
  let shown = drafts.getSnapshot();
  return () => {
    const draft = drafts.getSnapshot();
    const isSame =
      !canMention &&
      isBlank(draft) === isBlank(shown) &&
      draft.reply === shown.reply &&
      draft.mentionSpans === shown.mentionSpans;
    if (!isSame) shown = draft;
    return shown;
  };
}

const isBlank = ({ text }: TextDraft) => text.trim() === "";

interface DraftButtonProps extends Pick<ChatComposerProps, "canSend"> {
  readonly drafts: NativeDraftStore;
  readonly onPress: () => void;
}

function DraftButton({ drafts, canSend, onPress }: DraftButtonProps) {
  const isWaiting = useStore(drafts, () => isHeldUp(drafts.getSnapshot()));
  return <SendButton disabled={!canSend || isWaiting} onPress={onPress} />;
}

const canNotifyAll = (group: GroupDetails | undefined) => {
  const role = group?.selfMember?.role;
  return role === "owner" || role === "admin";
};

interface InputRowProps {
  readonly onWidth: (width: number) => void;
  readonly wraps: boolean;
  readonly children: ReactNode;
}

function InputRow({ onWidth, wraps, children }: InputRowProps) {
  const { rowDirection } = useLocale();
  return (
    <View
      onLayout={({ nativeEvent }) => onWidth(nativeEvent.layout.width)}
      style={[styles.row, wraps && styles.wrapping, { flexDirection: rowDirection }]}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  body: { paddingTop: 6 },
  writing: { paddingHorizontal: SIDE, gap: 8 },
  row: { alignItems: "flex-end", gap: 10 },
  wrapping: { flexWrap: "wrap", justifyContent: "space-between" },
});
