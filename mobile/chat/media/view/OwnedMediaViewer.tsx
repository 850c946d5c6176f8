/*
 * Puts one message with media into a modal with a header, the content, a bottom bar for visual
 * kinds, and a sheet for forwarding. The media hook supplies the uri or an error, the actions hook
 * saves, exports, deletes and reports forwards, and both share one action object. One swipe offset
 * ties the content, bars and backdrop together. Leaving the front closes the viewer, unless a file
 * is just being handed over.
 */
import { useContext, useEffect, useEffectEvent, useState } from "react";
import { StyleSheet, View } from "react-native";
import { GestureDetector, GestureHandlerRootView } from "react-native-gesture-handler";
import Animated, { useSharedValue } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { shownFileName } from "../../../../core/messages/fileDisplay";
import { isForwardableMessage } from "../../../../core/session/forwarding";
import { appState } from "../../../../platform/appState";
import { useLocale } from "../../../i18n/LocaleContext";
import { Action } from "../../../ui/Action";
import { FeedbackLayer } from "../../../ui/feedback/FeedbackLayer";
import { Feedback } from "../../../ui/feedback/feedback";
import { MotionModal } from "../../../ui/feedback/MotionModal";
import { ReadFeedback } from "../../../ui/feedback/ReadFeedback";
import { Header } from "../../../ui/Header";
import { HeaderButton } from "../../../ui/HeaderButton";
import { useChatPage } from "../../../ui/page/productContext";
import { useAction } from "../../../ui/page/useAction";
import { useLatest } from "../../../ui/page/useLatest";
import { useTheme } from "../../../ui/theme/ThemeContext";
import { ForwardSheet } from "./ForwardSheet";
import type { MediaViewerProps } from "./MediaViewer";
import { useSwipeStyles, useSwipeToClose } from "./useSwipeToClose";
import { useViewedMedia } from "./useViewedMedia";
import { useViewerActions } from "./useViewerActions";
import { ViewerBottomBar } from "./ViewerBottomBar";
import { ViewerContent } from "./ViewerContent";

/** The viewer of one message: fetches it, shows it, and lets a person save it, pass it on or delete it. */
export function OwnedMediaViewer(props: MediaViewerProps) {
  const { message, close } = props;
  const { ready, active } = useChatPage();
  const theme = useTheme();
  const { choose } = useLocale();
  const insets = useSafeAreaInsets();
  const action = useAction();
  // The same action goes to both hooks. Its busy flag turns off saving, exporting, fetching again,
  // deleting and forwarding alike.
  const actions = useViewerActions(props, action);
  const latestClose = useLatest(close);
  // Made once, so the function stays the same for as long as the viewer is mounted, yet it calls
  // the newest close through the ref.
  const [dismiss] = useState(() => () => latestClose.current());
  const media = useViewedMedia(message, action, dismiss);
  const [forwarding, setForwarding] = useState(false);
  // The context holds a component, not an element. The sheet is drawn only if one is provided.
  const Sheet = useContext(ForwardSheet);

  // The subscription below is made once; as an effect event this still sees the actions, media and
  // close of the newest render.
  const leaveFront = useEffectEvent(() => {
    // The choice of a folder or an app lies in front, and still needs the file.
    if (actions.isHandingOver()) return;
    // Clears before closing, since the caller takes the viewer away on close.
    media.clear();
    close();
  });
  useEffect(
    () =>
      appState.subscribe((isActive) => {
        // Coming back to the front needs nothing here. What subscribe returns is the effect's
        // cleanup and ends the listening on unmount.
        if (!isActive) leaveFront();
      }),
    [],
  );

  // Adds "image" to the kinds of attachment, so that one lookup finds the title. A new kind needs
  // a title there too.
  const kind = message.kind === "image" ? "image" : message.attachment.kind;
  // Recordings and files get neither the bottom bar nor the swipe to close.
  const isVisual = kind !== "voice" && kind !== "file";
  const title = {
    image: choose("图片", "Image"),
    video: choose("视频", "Video"),
    voice: choose("语音消息", "Voice message"),
    gif: "GIF",
    file: choose("文件", "File"),
  }[kind];

  // Shared by the swipe here and the picture's own viewport, so the bars and the backdrop follow
  // whichever of them is at work.
  const offset = useSharedValue(0);
  // A picture that is shown follows the fingers itself.
  const swipes = !forwarding && (kind === "video" || (isVisual && media.uri === undefined));
  // For an image or GIF this swipe is on only until the uri arrives; then the viewport, which gets
  // the same offset and dismiss, takes over. A film keeps it throughout, except while the forward
  // sheet is open.
  const swipe = useSwipeToClose(offset, swipes, dismiss);
  const look = useSwipeStyles(offset);
  // A read error goes before a load error. Either one ends the waiting sign in the content and
  // brings up the button to fetch again.
  const trouble = action.readError || media.loadError;
  // A request to close from the system first closes an open forward sheet, and only the next one
  // closes the viewer. Deleting is offered only for a message that the server has confirmed and
  // that has a sequence.
  return (
    <MotionModal
      transparent
      visible={active}
      aria-label={title}
      onRequestClose={() => (forwarding ? setForwarding(false) : close())}
    >
      {/* A window of its own needs its own root for gestures. */}
      <GestureHandlerRootView style={styles.fill}>
        <Animated.View
          style={[StyleSheet.absoluteFill, { backgroundColor: theme.background }, look.backdrop]}
        />
        <FeedbackLayer active={active}>
          <Animated.View style={look.bars}>
            <Header
              title={title}
              literalTitle
              subtitle={
                message.kind === "attachment"
                  ? shownFileName(message.attachment.fileName)
                  : undefined
              }
              literalSubtitle
              back={close}
              right={
                kind === "image" ? (
                  <HeaderButton
                    title={choose("保存到本机", "Save to device")}
                    icon="download"
                    disabled={media.uri === undefined || action.busy}
                    onPress={() => {
                      // The button is already disabled without a uri; the test also narrows the
                      // type for save.
                      if (media.uri !== undefined) actions.save(media.uri);
                    }}
                  />
                ) : undefined
              }
            />
            <Feedback error={action.error} notice={action.notice} success />
          </Animated.View>
          <GestureDetector gesture={swipe} touchAction={swipes ? "none" : "auto"}>
            <Animated.View style={[styles.content, look.content]}>
              <ViewerContent
                message={message}
                media={media}
                active={active && !forwarding}
                isWaiting={!trouble}
                busy={action.busy}
                offset={offset}
                onDismiss={dismiss}
                onExport={actions.exportFile}
              />
              {trouble ? (
                <View style={styles.trouble}>
                  <ReadFeedback message={trouble} centerReadFeedback />
                  <Action
                    secondary
                    title="重新获取"
                    disabled={action.busy || !ready}
                    onPress={media.reload}
                  />
                </View>
              ) : null}
            </Animated.View>
          </GestureDetector>
          {isVisual ? (
            <Animated.View style={look.bars}>
              <ViewerBottomBar
                canDelete={
                  ready && message.status === "server-confirmed" && message.sequence !== undefined
                }
                canForward={ready && isForwardableMessage(message)}
                busy={action.busy}
                bottomInset={insets.bottom}
                onConfirmDelete={actions.remove}
                onForward={() => setForwarding(true)}
              />
            </Animated.View>
          ) : (
            <View style={{ height: insets.bottom }} />
          )}
          {forwarding && Sheet ? (
            <Sheet
              messages={[message]}
              currentConversationId={message.conversationId}
              onClose={() => setForwarding(false)}
              onCompleted={(target, ...outcome) => {
                // Without a target the sheet stays open. The outcome is passed on in both cases.
                if (target) setForwarding(false);
                actions.forwarded(target, ...outcome);
              }}
            />
          ) : null}
        </FeedbackLayer>
      </GestureHandlerRootView>
    </MotionModal>
  );
}

/**
 * The trouble layer covers the whole content, but with box-none its empty space lets touches
 * through to what lies beneath; only its children take them.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { flex: 1, minHeight: 0, justifyContent: "center" },
  trouble: {
    ...StyleSheet.absoluteFill,
    alignItems: "center",
    justifyContent: "center",
    pointerEvents: "box-none",
  },
});
