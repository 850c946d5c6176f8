import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import {
  cancelAnimation,
  Easing,
  type SharedValue,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { appState } from "../../../platform/appState";
import { prepareSound } from "../../../platform/soundPlayer";
import { useLocale } from "../../i18n/LocaleContext";
import { FeedbackNotice } from "../../ui/feedback/FeedbackNotice";
import { useChatPage } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { downloadPrivateToCache } from "../media/privateFiles";
import { voiceAccess } from "../media/voiceAccess";
import type { ProgressBar } from "./VoiceEngine";
import { VoicePlayback } from "./VoicePlayback";

export interface VoicePlaybackProviderProps {
  readonly conversationId: string;
  /** Media of the chat may be played now. */
  readonly active: boolean;
  readonly children: ReactNode;
}

export interface VoicePlaybackValue {
  readonly playback: VoicePlayback;
  /** The part of the clip that was played, from 0 to 1. */
  readonly progress: SharedValue<number>;
}

const VoicePlaybackContext = createContext<VoicePlaybackValue | undefined>(undefined);

/** What plays the voice messages around here; nothing does outside a chat. */
export const useVoicePlayback = () => useContext(VoicePlaybackContext);

/** Around a chat, whose voice messages play one at a time. Another chat or login needs another one. */
export function VoicePlaybackProvider({
  conversationId,
  active,
  children,
}: VoicePlaybackProviderProps) {
  const { api, session, snapshot } = useChatPage();
  const { choose } = useLocale();
  const progress = useSharedValue(0);
  const latest = useLatest({ active, scopeKey: snapshot.scope?.scopeKey });
  const [playback] = useState(
    () =>
      new VoicePlayback({
        conversationId,
        getScopeKey: () => latest.current.scopeKey,
        isActive: () => latest.current.active,
        messageById: (clientMsgId) => session.messageById(conversationId, clientMsgId),
        getAccess: (attachment, signal) => voiceAccess(api, attachment, signal),
        downloadPrivateToCache,
        prepareSound,
        progress: progressBar(progress),
      }),
  );

  useEffect(() => {
    if (!active) playback.close();
  }, [playback, active]);
  // Deleted or taken back: nothing else tells of both.
  useEffect(() => session.subscribe(() => playback.closeDeleted()), [playback, session]);
  useEffect(() => {
    const unsubscribe = appState.subscribe((isActive) => {
      if (!isActive) playback.close();
    });
    return () => {
      unsubscribe();
      playback.close();
    };
  }, [playback]);

  const { failed } = useStore(playback);
  const value = useMemo(() => ({ playback, progress }), [playback, progress]);
  return (
    <VoicePlaybackContext value={value}>
      {children}
      <FeedbackNotice
        tone="error"
        message={
          failed && active
            ? choose("语音播放失败，请轻触重试。", "Voice playback failed. Tap to retry.")
            : undefined
        }
      />
    </VoicePlaybackContext>
  );
}

const progressBar = (progress: SharedValue<number>): ProgressBar => ({
  set(fraction) {
    cancelAnimation(progress);
    progress.value = fraction;
  },
  glide(fraction) {
    progress.value = withTiming(fraction, { duration: 250, easing: Easing.linear });
  },
});
