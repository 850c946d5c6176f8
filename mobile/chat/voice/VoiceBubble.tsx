import { memo, type ReactNode, useEffect, useMemo, useRef } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { AttachmentMessage } from "../../../core/messages/chatMessage";
import { useLocale } from "../../i18n/LocaleContext";
import { mediaSendTiming } from "../../shell/device/deviceGates";
import { Feedback } from "../../ui/feedback/feedback";
import { cleanColor, svgUri } from "../../ui/icons/encodeSvg";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useChatPage } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { MediaDraft } from "../state/NativeMediaDraftStore";
import { PlaybackProgress } from "./PlaybackProgress";
import { VoiceClipLayout } from "./VoiceClipLayout";
import { useVoicePlayback } from "./VoicePlaybackProvider";
import { IDLE_TIME } from "./voiceClock";

export interface VoiceBubbleProps {
  /** A voice message, or else the draft of an own one on its way. */
  readonly message?: AttachmentMessage | undefined;
  readonly draft?: MediaDraft | undefined;
  readonly rowId: string;
  /** Media of this chat may be read now. */
  readonly allowed: boolean;
  readonly onLongPress: () => void;
  /** The time and the receipt of the row. */
  readonly footer: ReactNode;
}

const LONG_PRESS_MS = 450;
/** A mouse clicks where it has ended a drag. */
const CLICK_AFTER_DRAG_MS = 80;
const NO_WAVE: readonly number[] = [];
const getIdleTime = () => IDLE_TIME;

/** A voice message with its wave: plays, pauses, and goes to where a finger leads it. */
export function VoiceBubble(props: VoiceBubbleProps) {
  const { message, draft, rowId, allowed, onLongPress, footer } = props;
  const { user, active } = useChatPage();
  const theme = useTheme();
  const { choose, rowDirection } = useLocale();
  const player = useVoicePlayback();
  const action = useAction(rowId);
  const isOwn = !message || message.senderId === user.openImUserId;
  const color = isOwn ? theme.outgoingText : theme.text;

  const ready = message !== undefined && allowed && active;
  const { setError } = action;
  useEffect(() => {
    if (!ready) setError("");
  }, [ready, setError]);

  const playback = player?.playback;
  const isCurrent = useStore(
    playback,
    () => message !== undefined && playback?.messageId === message.clientMsgId,
  );
  const clock = isCurrent ? playback?.clock : undefined;
  const time = useStore(clock, clock?.getSnapshot ?? getIdleTime);
  const { length, wave } = contentOf(message, draft);
  const { playing } = time;
  const loading = isCurrent ? !time.isLoaded : action.busy;

  const shown = useLatest({ ready, rowId });
  const lastSeek = useRef(Number.NEGATIVE_INFINITY);
  const play = (fraction?: number) => {
    if (!message || !playback) return;
    const isShown = () => shown.current.ready && shown.current.rowId === rowId;
    void action.run((signal) => playback.play(message, signal, isShown, fraction));
  };
  const press = () => {
    if (!loading && performance.now() - lastSeek.current > CLICK_AFTER_DRAG_MS) play();
  };
  const seek = (fraction: number) => {
    lastSeek.current = performance.now();
    play(fraction);
  };
  const touch = { onPress: press, delayLongPress: LONG_PRESS_MS, onLongPress };

  const control = (
    <Pressable
      {...touch}
      role="button"
      aria-label={
        loading
          ? choose("正在加载语音", "Loading voice message")
          : playing
            ? choose("暂停语音", "Pause voice")
            : isCurrent
              ? choose("继续播放语音", "Resume voice")
              : choose("播放语音", "Play voice")
      }
      aria-busy={loading}
      aria-disabled={!ready}
      hitSlop={4}
      style={[styles.control, { backgroundColor: color }]}
    >
      {playing ? (
        <PauseSign color={isOwn ? theme.outgoing : theme.incoming} />
      ) : (
        <NativeIcon
          name="play"
          selected
          size={24}
          color={isOwn ? theme.outgoing : theme.incoming}
        />
      )}
    </Pressable>
  );
  return (
    <Pressable {...touch} tabIndex={-1} onLayout={() => noteVisible(draft)} style={styles.bubble}>
      <Feedback error={ready ? action.error : ""} />
      <VoiceClipLayout
        control={control}
        footer={footer}
        seconds={isCurrent ? time.currentTime : length}
        total={isCurrent ? length : undefined}
        color={color}
        loading={loading}
        renderTrack={
          player &&
          ((waveform, details) => (
            <PlaybackProgress
              // A row that shows another message begins with a track at rest.
              key={rowId}
              progress={isCurrent ? player.progress : undefined}
              enabled={ready && !action.busy && length > 0}
              seconds={isCurrent ? time.currentTime : 0}
              duration={length}
              label={choose("语音播放进度", "Voice playback position")}
              onSeek={seek}
              footer={details}
            >
              {waveform}
            </PlaybackProgress>
          ))
        }
      >
        <NativeVoiceWaveform values={wave} color={color} dim={!player} />
      </VoiceClipLayout>
      {ready && action.error ? (
        <Pressable
          role="button"
          aria-label={choose("重新加载语音", "Retry voice message")}
          disabled={action.busy}
          onPress={() => play()}
          style={[styles.retry, { flexDirection: rowDirection }, action.busy && s.dim]}
        >
          <Text style={[styles.retryText, { color }]}>{choose("重试", "Retry")}</Text>
        </Pressable>
      ) : null}
    </Pressable>
  );
}

const PauseSign = ({ color }: { readonly color: string }) => (
  <View style={styles.pause}>
    <View style={[styles.pauseBar, { borderColor: color }]} />
    <View style={[styles.pauseBar, { borderColor: color }]} />
  </View>
);

/** What the message tells of its clip, or else what is known of an upload; the length is in seconds. */
function contentOf(message: AttachmentMessage | undefined, draft: MediaDraft | undefined) {
  const uploaded = draft?.resource?.kind === "attachment" ? draft.resource.value : undefined;
  const attachment = message?.attachment ?? uploaded;
  if (attachment?.kind === "voice") {
    return { length: attachment.durationMs / 1000, wave: attachment.waveform ?? NO_WAVE };
  }
  const selection = draft?.selection;
  const recordedMs = (selection && "durationMs" in selection && selection.durationMs) || 0;
  return { length: recordedMs / 1000, wave: NO_WAVE };
}

/** The id of the upload whose row was seen last: each is noted once. */
let lastNoted = "";

function noteVisible(draft: MediaDraft | undefined): void {
  if (draft?.queuedAtMs === undefined || draft.clientUploadId === lastNoted) return;
  lastNoted = draft.clientUploadId;
  mediaSendTiming("draft-visible", draft.queuedAtMs);
}

interface NativeVoiceWaveformProps {
  /** Up to 48 bars from 0 to 100. */
  readonly values: readonly number[];
  readonly color: string;
  readonly dim?: boolean;
}

const BARS = 48;
const LOWEST = 12;

/** The loudness of a whole voice message. */
const NativeVoiceWaveform = memo(function NativeVoiceWaveform({
  values,
  color,
  dim = false,
}: NativeVoiceWaveformProps) {
  const source = useMemo(() => svgUri(waveMarkup(values, color)), [values, color]);
  return (
    <NativeImage source={source} fit="fill" memoryCache style={[styles.wave, dim && styles.dim]} />
  );
});

function waveMarkup(values: readonly number[], color: string): string {
  const bars = Array.from({ length: BARS }, (_, index) => {
    const height = Math.min(100, Math.max(LOWEST, values[index] ?? 0));
    return `M${4 * index + 2} 21V${(23 - 0.22 * height).toFixed(1)}`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" width="192" height="22" viewBox="0 0 192 22" preserveAspectRatio="none"><path d="${bars.join("")}" stroke="${cleanColor(color)}" stroke-width="3" stroke-linecap="round"/></svg>`;
}

const styles = StyleSheet.create({
  bubble: { width: 282, maxWidth: "100%" },
  control: {
    width: 50,
    height: 50,
    borderRadius: 25,
    flexShrink: 0,
    alignItems: "center",
    justifyContent: "center",
  },
  pause: { flexDirection: "row", gap: 5 },
  // Not a background: where the system chooses the colours, that has the one of the page.
  pauseBar: { borderLeftWidth: 5, height: 18, borderRadius: 1.5 },
  retry: { minHeight: 44, alignItems: "center", justifyContent: "center" },
  retryText: { fontSize: 14, lineHeight: 20, fontWeight: "600" },
  wave: { width: "100%", height: 22 },
  dim: { opacity: 0.3 },
});
