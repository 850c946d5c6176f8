import { useEffect, useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { removeFile } from "../../../../platform/fileBytes";
import { LiveCamera } from "../../../../platform/LiveCamera";
import type { LiveCameraShutter } from "../../../../platform/liveCameraDoor";
import type { PickedFile } from "../../../../platform/pickedFile";
import { useLocale } from "../../../i18n/LocaleContext";
import { Action } from "../../../ui/Action";
import { MotionModal } from "../../../ui/feedback/MotionModal";
import { HeaderButton } from "../../../ui/HeaderButton";
import { NativeImage } from "../../../ui/icons/NativeImage";
import { useStore } from "../../../ui/page/useStore";
import { s } from "../../../ui/theme/styles";
import type { CaptureRequest } from "../../media/CaptureRequests";
import { captureRequests } from "../../media/nativeMedia";
import { NativeVideo } from "../../media/view/NativeVideo";
import { clockText } from "../../voice/voiceClock";

/** The camera, where the device has no app for it: opens when somebody waits for a picture. */
export function CameraSheet() {
  const request = useStore(captureRequests);
  return LiveCamera && request ? <OpenCamera request={request} /> : null;
}

function OpenCamera({ request }: { readonly request: CaptureRequest }) {
  const { choose } = useLocale();
  const insets = useSafeAreaInsets();
  const [taken, setTaken] = useState<PickedFile>();
  const isFilm = request.kind === "video";
  const close = () => {
    if (taken) void removeFile(taken.uri);
    request.finish();
  };
  const retake = () => {
    if (taken) void removeFile(taken.uri);
    setTaken(undefined);
  };
  return (
    <MotionModal
      visible
      aria-label={isFilm ? choose("拍摄视频", "Record Video") : choose("拍摄照片", "Take Photo")}
      onRequestClose={close}
    >
      <View style={[styles.sheet, { paddingTop: insets.top, paddingBottom: insets.bottom + 16 }]}>
        <View style={styles.bar}>
          <HeaderButton title="取消" icon="close" color="#ffffff" onPress={close} />
        </View>
        {taken ? (
          <>
            {isFilm ? (
              <NativeVideo uri={taken.uri} active expanded />
            ) : (
              <NativeImage source={taken.uri} style={styles.picture} />
            )}
            <View style={styles.choices}>
              <View style={styles.choice}>
                <Action
                  secondary
                  color="#ffffff"
                  title={choose("重新拍摄", "Retake")}
                  onPress={retake}
                />
              </View>
              <View style={styles.choice}>
                <Action title={choose("使用", "Use")} onPress={() => request.finish(taken)} />
              </View>
            </View>
          </>
        ) : (
          <Viewfinder request={request} onTaken={setTaken} />
        )}
      </View>
    </MotionModal>
  );
}

interface ViewfinderProps {
  readonly request: CaptureRequest;
  readonly onTaken: (file: PickedFile) => void;
}

function Viewfinder({ request: { kind, fail }, onTaken }: ViewfinderProps) {
  const { choose } = useLocale();
  const [shutter, setShutter] = useState<LiveCameraShutter>();
  const [startedAt, setStartedAt] = useState<number>();
  const isFilming = startedAt !== undefined;
  const label =
    kind === "image"
      ? choose("拍摄照片", "Take Photo")
      : isFilming
        ? choose("停止拍摄", "Stop Recording")
        : choose("拍摄视频", "Record Video");
  const press = () => {
    if (kind === "video") setStartedAt(Date.now());
    shutter?.press();
  };
  if (!LiveCamera) return null;
  return (
    <>
      <LiveCamera
        kind={kind}
        onReady={setShutter}
        onTaken={(file) => {
          setStartedAt(undefined);
          if (file) onTaken(file);
        }}
        onFail={fail}
        style={styles.picture}
      />
      {isFilming ? <Elapsed since={startedAt} /> : <Text style={styles.time} />}
      <Pressable
        role="button"
        aria-label={label}
        disabled={!shutter}
        onPress={press}
        style={({ pressed }) => [styles.shutter, (pressed || !shutter) && s.dim]}
      >
        <View style={[styles.button, kind === "video" && styles.red, isFilming && styles.stop]} />
      </Pressable>
    </>
  );
}

function Elapsed({ since }: { readonly since: number }) {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - since) / 1000)), 250);
    return () => clearInterval(timer);
  }, [since]);
  return <Text style={styles.time}>{clockText(seconds)}</Text>;
}

const styles = StyleSheet.create({
  sheet: { flex: 1, backgroundColor: "#000000" },
  bar: { height: 56, justifyContent: "center", alignItems: "flex-start", paddingHorizontal: 8 },
  picture: { flex: 1, minHeight: 0, width: "100%" },
  time: {
    height: 32,
    textAlign: "center",
    color: "#ffffff",
    fontSize: 15,
    lineHeight: 32,
    fontVariant: ["tabular-nums"],
  },
  shutter: {
    alignSelf: "center",
    width: 72,
    height: 72,
    borderRadius: 36,
    borderWidth: 4,
    borderColor: "#ffffff",
    alignItems: "center",
    justifyContent: "center",
  },
  button: { width: 56, height: 56, borderRadius: 28, backgroundColor: "#ffffff" },
  red: { backgroundColor: "#e5484d" },
  stop: { width: 30, height: 30, borderRadius: 6 },
  choices: { flexDirection: "row", gap: 12, paddingHorizontal: 16, paddingTop: 16 },
  choice: { flex: 1 },
});
