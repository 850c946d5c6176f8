import { useEffect, useState } from "react";
import { type GestureResponderEvent, StyleSheet, View, type ViewStyle } from "react-native";
import { MAX_PRIVATE_VOICE_DURATION_MS } from "../../../core/messages/mediaLimits";
import { appState } from "../../../platform/appState";
import { onContextMenu } from "../../../platform/contextMenu";
import { heldWithKeys } from "../../../platform/heldKey";
import { openSoundRecorder } from "../../../platform/soundRecorder";
import { useLocale } from "../../i18n/LocaleContext";
import { mediaSendTiming, recordingBoundary } from "../../shell/device/deviceGates";
import { Feedback } from "../../ui/feedback/feedback";
import { useCloseOnBack } from "../../ui/feedback/useCloseOnBack";
import { useChatPage } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import type { MediaSelection } from "../media/MediaSelection";
import { disposeSelection, requestNativeRecordingPermission } from "../media/nativeMedia";
import { HoldToTalk, type HoldToTalkState } from "./HoldToTalk";
import { VoicePill } from "./VoicePill";
import { useVoicePlayback } from "./VoicePlaybackProvider";

export interface HoldVoiceButtonProps {
  /** Both of the pill that the button becomes while it records. */
  readonly width: number;
  readonly height: number;
  /** Otherwise nothing may be recorded, and what is being recorded is dropped. */
  readonly allowed: boolean;
  /** No recording begins now. One that runs goes on: it is sent as soon as it can be. */
  readonly disabled: boolean;
  /** The receiver owns the file from then on. */
  readonly onRecorded: (selection: MediaSelection) => void;
}

const SIZE = 44;

const device = {
  openSoundRecorder,
  appState,
  disposeSelection,
  requestNativeRecordingPermission,
  recordingBoundary,
  mediaSendTiming,
};

/**
 * Records while it is held, sends when it is let go, and throws away when the finger has slid up. Without a finger
 * a key holds it, and Escape throws away.
 */
export function HoldVoiceButton({ allowed, onRecorded, ...props }: HoldVoiceButtonProps) {
  const { width, height } = props;
  const { choose, language, rtl } = useLocale();
  const receive = useLatest(onRecorded);
  const [hold] = useState(() => new HoldToTalk(device, (selection) => receive.current(selection)));
  useEffect(() => {
    const hide = hold.show();
    return hide;
  }, [hold]);
  useEffect(() => {
    hold.setAllowed(allowed);
  }, [hold, allowed]);

  const state = useStore(hold);
  const { phase, cancelling, failure } = state;
  const playback = useVoicePlayback()?.playback;
  const isStarting = phase === "starting";
  useEffect(() => {
    if (isStarting) playback?.pause();
  }, [isStarting, playback]);

  const active = isStarting || phase === "recording" || phase === "held";
  const isHeld = active || phase === "pressing";
  useCloseOnBack(() => hold.cancel(), isHeld);
  const { active: isInFront } = useChatPage();
  const disabled = !allowed || (props.disabled && !active);
  const hint = choose(...hintOf(state));
  const elapsed = isStarting
    ? 0
    : phase === "held"
      ? MAX_PRIVATE_VOICE_DURATION_MS
      : state.durationMillis;
  const at = ({ nativeEvent }: GestureResponderEvent) => nativeEvent.pageY;
  return (
    <View style={[styles.slot, disabled && isInFront && styles.disabled]}>
      <Feedback error={failure && errorText(failure.cause, language)} />
      <View
        role="button"
        aria-live="polite"
        aria-disabled={disabled}
        aria-label={
          active
            ? hint
            : choose(
                "按住录音，松手发送，上滑取消",
                "Hold to record, release to send, slide up to cancel",
              )
        }
        onStartShouldSetResponder={() => !disabled}
        onResponderTerminationRequest={() => false}
        onResponderGrant={(event) => hold.press(at(event))}
        onResponderMove={(event) => hold.move(at(event))}
        onResponderRelease={() => hold.release()}
        onResponderTerminate={() => hold.terminate()}
        {...heldWithKeys({
          press: () => !disabled && hold.press(0),
          release: () => hold.release(),
          lose: () => isHeld && hold.terminate(),
        })}
        // A browser would open its own menu under the finger.
        {...onContextMenu(() => undefined)}
        style={[
          styles.touch,
          rtl ? styles.left : styles.right,
          active ? { width, height } : styles.round,
        ]}
      >
        <VoicePill
          width={width}
          height={height}
          active={active}
          hint={hint}
          cancelling={cancelling}
          elapsed={elapsed}
          levels={state.levels}
        />
      </View>
    </View>
  );
}

function hintOf({ phase, cancelling }: HoldToTalkState): [zh: string, en: string] {
  if (cancelling) return ["松手取消发送", "Release to cancel"];
  if (phase === "starting") return ["正在准备录音…", "Preparing microphone…"];
  if (phase === "held") return ["已到 1 分钟，松手发送", "Limit reached. Release to send"];
  return ["松手发送，上滑取消", "Release to send, slide up to cancel"];
}

/** In a browser the finger would scroll the page or select its texts. */
const heldInBrowser = { touchAction: "none", userSelect: "none" } as ViewStyle;

const styles = StyleSheet.create({
  slot: { width: SIZE, height: SIZE, zIndex: 1 },
  disabled: { opacity: 0.4 },
  touch: { position: "absolute", bottom: 0, borderRadius: SIZE / 2, ...heldInBrowser },
  round: { width: SIZE, height: SIZE },
  left: { left: 0 },
  right: { right: 0 },
});
