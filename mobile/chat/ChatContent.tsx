import { memo, useCallback, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { ChatMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { SessionController } from "../../core/session/SessionController";
import { useStillRows } from "../../platform/stillRows";
import { useLocale } from "../i18n/LocaleContext";
import { Feedback } from "../ui/feedback/feedback";
import { createChatViewValue } from "../ui/lists/VisibleKeyStore";
import { useChatPage } from "../ui/page/productContext";
import { errorText } from "../ui/page/texts";
import { useAction } from "../ui/page/useAction";
import { useLatest } from "../ui/page/useLatest";
import { ComposerBlurTarget } from "../ui/theme/ComposerBackdrop";
import { useTheme } from "../ui/theme/ThemeContext";
import { ChatMenu } from "./actions/ChatMenu";
import { MessageForwardSheet } from "./actions/MessageForwardSheet";
import { useMessageActions } from "./actions/useMessageActions";
import { useSelection } from "./actions/useSelection";
import { ChatBackground } from "./ChatBackground";
import { ChatDock } from "./ChatDock";
import { ChatHeader } from "./ChatHeader";
import { ChatNotices } from "./ChatNotices";
import { ChatToast, useToast } from "./ChatToast";
import { ChatViewer } from "./ChatViewer";
import { ChatInputFeedback, ChatInputSpace, ChatToastPosition } from "./composer/chatInputLayers";
import { DraftRecoveryNotice } from "./composer/DraftRecoveryNotice";
import { createEmojiTextReader, EmojiTextReader } from "./composer/emoji/EmojiText";
import { ChatKeyboardArea } from "./composer/keyboardArea";
import { sendingRules } from "./composer/sendingRules";
import { useChatSend } from "./composer/useChatSend";
import { useComposerEvents } from "./composer/useComposerEvents";
import { useInputDismissal } from "./composer/useInputDismissal";
import { useReplyCleanup } from "./composer/useReplyCleanup";
import { ChatDates } from "./DatePicker";
import { ChatMessageList } from "./list/ChatMessageList";
import type { ChatRowEvents } from "./list/ChatRow";
import { EmptyChat } from "./list/EmptyChat";
import { useChatList } from "./list/useChatList";
import { type ChatFocusRoute, useChatScroll } from "./list/useChatScroll";
import { ChatMediaPreviews } from "./media/view/ChatMediaPreviews";
import { MessagePins } from "./pins/MessagePins";
import { useMessagePins } from "./pins/useMessagePins";
import { usePinnedMessages } from "./pins/usePinnedMessages";
import { ReadMark, useReadQueue } from "./ReadMark";
import type { ChatMemory } from "./state/ChatMemory";
import { useChatDates } from "./useChatDates";
import { useChatHistory } from "./useChatHistory";
import { useChatMedia } from "./useChatMedia";
import { useChatPageState } from "./useChatPageState";
import { useChatSubtitle } from "./useChatSubtitle";
import { useGroupDetails } from "./useGroupDetails";
import { usePeerDetails } from "./usePeerDetails";
import { usePreviewPrefetch } from "./usePreviewPrefetch";
import { VoicePlaybackProvider } from "./voice/VoicePlaybackProvider";

export interface ChatContentProps extends ChatFocusRoute {
  readonly conversation: ConversationSummary;
  readonly memory: ChatMemory;
  /** The chat's loaded messages, oldest first. */
  readonly cachedMessages: readonly ChatMessage[];
  readonly sourceTitle: string;
  readonly clearedThrough: number;
}

/** The page of an open chat: puts its parts together and holds none of their logic. Other chats do not redraw it. */
export const ChatContent = memo(function ChatContent(props: ChatContentProps) {
  const { conversation, memory, cachedMessages, sourceTitle, entering = false } = props;
  const { recipient } = conversation;
  const value = useChatPage();
  const { active, ready } = value;
  const isLive = active && ready;
  const insets = useSafeAreaInsets();
  const pins = useMessagePins(conversation);
  const { page, state } = useChatPageState(value, conversation, memory, pins.store, cachedMessages);
  const action = useAction();
  const { language } = useLocale();

  const history = useChatHistory(page, value, state, props.clearedThrough);
  // What comes at the end would move the others under the finger that selects them.
  const isSelecting = state.selectMode && state.atBottom;
  const stillMessages = useStillRows(cachedMessages, state.menu !== undefined || isSelecting);
  const pinnedMessages = usePinnedMessages(page, pins.view.window);
  const shown = pinnedMessages ?? stillMessages;
  const rows = useChatList(page, state, shown, cachedMessages, action.busy);
  const scroll = useChatScroll(page, history, state, rows, active, props);
  const sending = useChatSend(page, scroll, state, rows.timeline.rows, cachedMessages, active);
  const readQueue = useReadQueue(page);

  const readPeerDetails = !entering && isLive && state.appActive;
  const peer = usePeerDetails(value, recipient, sourceTitle, readPeerDetails);
  const stopTimer = () => history.timer.invalidate();
  const group = useGroupDetails(value, conversation, memory, state.appActive, stopTimer);
  const media = useChatMedia(page, value, state, group);
  usePreviewPrefetch(page, state, shown, media, rows);
  const subtitle = useChatSubtitle(value, state.historyLoading, group, peer.presence);
  const rules = sendingRules(value, recipient, group);

  const pickers = useRef(() => {});
  const closePickers = useCallback(() => pickers.current(), []);
  const showToast = useToast(page);
  const selection = useSelection(page, state, shown, isLive);
  const actions = useMessageActions({ page, scroll, selection, action, closePickers, showToast });
  const dates = useChatDates(page, history, scroll, closePickers, isLive);
  useReplyCleanup(memory.drafts, shown);
  const getLoaded = useCallback(() => page.messages, [page]);
  const clearPinTarget = useCallback(() => page.change({ pinTarget: undefined }), [page]);

  const events = useLatest<ChatRowEvents>({
    push: value.push,
    actions: actions.showActions,
    toggleSelect: selection.toggle,
    viewer: (viewer) => page.change({ viewer }),
    retry: (message) => void action.run(() => retryMessage(value.session, message)),
  });
  const composer = useComposerEvents({
    // Not as the page's action: who writes several lines waits for none of them.
    send: () =>
      void sending.sendDraft().catch((cause) => action.setError(errorText(cause, language))),
    latest: scroll.goBottom,
    followSentRow: sending.followSentRow,
    setError: action.setError,
  });

  const theme = useTheme();
  const [emojiReader] = useState(createEmojiTextReader);
  const [panelInset] = useState(() => createChatViewValue(0));
  const changePanel = useCallback(
    (height: number) => {
      scroll.panelResizes(height > panelInset.get());
      panelInset.set(height);
    },
    [scroll, panelInset],
  );
  const setSurface = useCallback(
    (view: View | null) => {
      page.surface = view;
    },
    [page],
  );
  const blurTarget = useRef<View>(null);
  const closedComposerBottom = Math.max(14, insets.bottom + 8);
  const dismissal = useInputDismissal(page, closePickers);
  return (
    <VoicePlaybackProvider conversationId={conversation.id} active={media.active}>
      <ChatKeyboardArea backgroundColor={theme.wallpaper} active={active}>
        <EmojiTextReader value={emojiReader}>
          <ChatInputFeedback inset={panelInset} active={active}>
            <View ref={setSurface} nativeID="pelio-chat-surface" style={styles.fill}>
              <Feedback {...action} />
              <ReadMark
                page={page}
                state={state}
                queue={readQueue}
                newestLoadedId={cachedMessages.at(-1)?.clientMsgId}
              />
              <ChatHeader
                recipient={recipient}
                originalTitle={peer.originalTitle}
                chatTitle={peer.chatTitle}
                chatSubtitle={subtitle}
                selectedCount={state.selectMode ? state.selection.size : undefined}
                readPeerDetails={readPeerDetails}
                onCancel={selection.exit}
              />
              <ChatNotices
                page={page}
                state={state}
                history={history}
                pins={pins.view}
                bar={
                  <MessagePins
                    store={pins.store}
                    view={pins.view}
                    getLoaded={getLoaded}
                    target={state.pinTarget}
                    clearTarget={clearPinTarget}
                    group={recipient.kind === "group"}
                  />
                }
                recovery={
                  <DraftRecoveryNotice
                    drafts={memory.drafts}
                    onRestore={memory.drafts.restoreRecovery}
                  />
                }
                nameFailed={peer.nameFailed}
                onRetryRead={() => readQueue.request(true)}
              />
              <ComposerBlurTarget targetRef={blurTarget}>
                <ChatBackground />
                <View style={styles.fill} {...dismissal}>
                  <ChatMediaPreviews value={media.grants}>
                    <ChatMessageList
                      page={page}
                      state={state}
                      rows={rows}
                      scroll={scroll}
                      sending={sending}
                      canSend={rules.canSend}
                      mediaAuthorized={media.authorized}
                      originalTitle={peer.originalTitle}
                      closedComposerBottom={closedComposerBottom}
                      events={events}
                      onOpenDay={dates.open}
                      closePickers={closePickers}
                    />
                  </ChatMediaPreviews>
                  {rows.timeline.rows.length === 0 ? (
                    <EmptyChat
                      conversationId={conversation.id}
                      hasMessages={cachedMessages.length > 0}
                      state={state}
                      history={history}
                    />
                  ) : null}
                </View>
                <ChatInputSpace inset={panelInset} />
              </ComposerBlurTarget>
              <ChatDock
                page={page}
                state={state}
                group={group}
                rules={rules}
                selection={selection}
                onDeleteSelected={actions.deleteSelected}
                closePickers={pickers}
                blurTarget={blurTarget}
                closedComposerBottom={closedComposerBottom}
                onPanelHeight={changePanel}
                busy={rows.busy}
                events={composer}
              />
              {active ? (
                <ChatDates
                  state={state}
                  messages={cachedMessages}
                  timeline={rows.timeline}
                  history={history}
                  dates={dates}
                />
              ) : null}
              <ChatViewer
                page={page}
                viewer={state.viewer}
                shown={shown}
                active={active && media.readable}
                onDelete={(message) => void actions.remove([message])}
                onForwarded={actions.forwarded}
              />
              {state.toast && active ? (
                <ChatToastPosition
                  inset={panelInset}
                  bottom={state.dockHeight + closedComposerBottom + 16}
                >
                  <ChatToast text={state.toast} />
                </ChatToastPosition>
              ) : null}
              <ChatMenu
                page={page}
                menu={state.menu}
                shown={pinnedMessages ?? cachedMessages}
                itemsOf={actions.menuItems}
              />
              {state.forwarding.length > 0 && active ? (
                <MessageForwardSheet
                  messages={state.forwarding}
                  currentConversationId={conversation.id}
                  onClose={() => page.change({ forwarding: [] })}
                  // Still selected, they would seem to have stayed here, and be forwarded once more.
                  onLeft={selection.exit}
                  onCompleted={actions.forwarded}
                />
              ) : null}
            </View>
          </ChatInputFeedback>
        </EmojiTextReader>
      </ChatKeyboardArea>
    </VoicePlaybackProvider>
  );
});

function retryMessage(session: SessionController, message: ChatMessage): Promise<ChatMessage> {
  switch (message.kind) {
    case "text":
      return session.retryText(message);
    case "image":
      return session.retryImage(message);
    case "attachment":
      return session.retryAttachment(message);
    default:
      throw new Error("Only own texts and media can fail to be sent");
  }
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
