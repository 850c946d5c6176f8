import { useEffect, useEffectEvent } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { appState } from "../../../../platform/appState";
import { useLocale } from "../../../i18n/LocaleContext";
import { Feedback } from "../../../ui/feedback/feedback";
import { NativeIcon } from "../../../ui/icons/NativeIcon";
import { useAction } from "../../../ui/page/useAction";
import { s } from "../../../ui/theme/styles";
import { useTheme } from "../../../ui/theme/ThemeContext";
import { useNativeAudio } from "../useNativeAudio";

export interface AudioControlsProps {
  readonly uri: string;
  /** Plays only while true. */
  readonly active: boolean;
  /** As the message tells, for players that don't know it yet. */
  readonly durationMs: number;
}

/** Plays one recording. */
export function AudioControls({ uri, active, durationMs }: AudioControlsProps) {
  const theme = useTheme();
  const { choose, rowDirection } = useLocale();
  const action = useAction();
  const { status, toggle, pause } = useNativeAudio(uri);
  const stop = useEffectEvent(() => void pause());
  useEffect(() => {
    if (!active) stop();
    return appState.subscribe((isActive) => {
      if (!isActive) stop();
    });
  }, [active]);

  const { playing, isLoaded } = status;
  const position = Number.isFinite(status.currentTime) ? Math.max(0, status.currentTime) : 0;
  const isKnown = Number.isFinite(status.duration) && status.duration > 0;
  const duration = isKnown ? status.duration : durationMs / 1000;
  const percent = duration > 0 ? Math.min(100, (position / duration) * 100) : 0;
  const bar = [styles.bar, { borderColor: theme.onAccent }];
  return (
    <View style={styles.player}>
      <Feedback error={action.error} />
      <Pressable
        role="button"
        aria-label={playing ? choose("暂停", "Pause") : choose("播放", "Play")}
        disabled={!active || !isLoaded || action.busy}
        onPress={() => void action.run(toggle)}
        style={[styles.button, { backgroundColor: theme.accent }, !isLoaded && s.dim]}
      >
        {playing ? (
          <View style={styles.bars}>
            <View style={bar} />
            <View style={bar} />
          </View>
        ) : (
          <NativeIcon name="play" selected size={30} color={theme.onAccent} />
        )}
      </Pressable>
      <View
        role="progressbar"
        aria-label={choose("语音消息", "Voice message")}
        aria-valuemin={0}
        aria-valuemax={Math.ceil(duration)}
        aria-valuenow={Math.floor(position)}
        style={[styles.track, { flexDirection: rowDirection, backgroundColor: theme.line }]}
      >
        <View style={{ width: `${percent}%`, backgroundColor: theme.accent }} />
      </View>
      <Text style={[styles.time, { color: theme.secondary }]}>
        {isLoaded
          ? `${clock(position)} / ${clock(duration)}`
          : choose("正在加载音频…", "Loading audio…")}
      </Text>
    </View>
  );
}

function clock(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, "0")}`;
}

const styles = StyleSheet.create({
  player: { alignItems: "center", paddingHorizontal: 32, gap: 20 },
  button: {
    width: 72,
    height: 72,
    borderRadius: 36,
    alignItems: "center",
    justifyContent: "center",
  },
  bars: { flexDirection: "row", gap: 8 },
  // Not a background: where the system chooses the colours, that has the one of the page.
  bar: { borderLeftWidth: 7, height: 26, borderRadius: 2 },
  track: { width: "100%", maxWidth: 320, height: 4, borderRadius: 2, overflow: "hidden" },
  time: { fontSize: 14, lineHeight: 20, fontVariant: ["tabular-nums"] },
});
