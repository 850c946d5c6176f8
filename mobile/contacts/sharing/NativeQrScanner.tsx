import { useEffect, useEffectEvent, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { appState } from "../../../platform/appState";
import { cameraPermission, QrCamera } from "../../../platform/QrCamera";
import type { CameraPermission } from "../../../platform/qrCameraDoor";
import { systemSettings } from "../../../platform/systemSettings";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface NativeQrScannerProps {
  readonly active: boolean;
  readonly onCode: (text: string) => void;
}

/** The camera, or the way to its permission. Nothing of it runs while the page or the app is not in front. */
export function NativeQrScanner({ active, onCode }: NativeQrScannerProps) {
  const [isInFront, setIsInFront] = useState(appState.isActive);
  useEffect(() => appState.subscribe(setIsInFront), []);
  return active && isInFront ? <Scanner onCode={onCode} /> : null;
}

function Scanner({ onCode }: Pick<NativeQrScannerProps, "onCode">) {
  const { choose, textAlign } = useLocale();
  const theme = useTheme();
  const [permission, setPermission] = useState<CameraPermission>();
  const [hasFailed, setHasFailed] = useState(false);
  const [isAsking, setIsAsking] = useState(false);

  const take = useEffectEvent(
    async (answer: Promise<CameraPermission>, isWanted: () => boolean) => {
      try {
        const known = await answer;
        if (isWanted()) setPermission(known);
      } catch {
        if (isWanted()) setHasFailed(true);
      }
    },
  );
  // Read anew whenever the person comes back, perhaps from the system's settings.
  useEffect(() => {
    let isHere = true;
    const read = () => {
      setHasFailed(false);
      void take(cameraPermission.read(), () => isHere);
    };
    read();
    const unsubscribe = cameraPermission.subscribe(read);
    return () => {
      isHere = false;
      unsubscribe();
    };
  }, []);

  const ask = async () => {
    setIsAsking(true);
    setHasFailed(false);
    await cameraPermission.request().then(setPermission, () => setHasFailed(true));
    setIsAsking(false);
  };
  const openSettings = () => void systemSettings.openApp().catch(() => setHasFailed(true));

  const isRefused = permission !== undefined && !permission.granted && !permission.canAskAgain;
  const failure =
    hasFailed || isRefused
      ? choose(
          "无法打开相机，请检查相机权限后重试。",
          "Camera unavailable. Check permission and try again.",
        )
      : undefined;
  if (permission?.granted && !hasFailed) {
    return (
      <QrCamera
        onCode={(text) => {
          if (appState.isActive()) onCode(text);
        }}
        onFail={() => setHasFailed(true)}
        style={styles.camera}
      />
    );
  }
  return (
    <View style={styles.prompt}>
      <Text style={[styles.explanation, { color: theme.text, textAlign }]}>
        {choose(
          "仅在扫描时使用相机识别栎聊二维码。",
          "The camera is used only while scanning a Pelio Chat QR code.",
        )}
      </Text>
      {isRefused ? (
        <Action
          title={choose("打开相机权限设置", "Open Camera Settings")}
          disabled={isAsking}
          onPress={openSettings}
        />
      ) : (
        <Action
          title={
            permission?.granted ? choose("重试", "Retry") : choose("允许使用相机", "Allow Camera")
          }
          disabled={!permission || isAsking}
          onPress={permission?.granted ? () => setHasFailed(false) : () => void ask()}
        />
      )}
      <Feedback readError={failure} />
    </View>
  );
}

const styles = StyleSheet.create({
  camera: { flex: 1, margin: 16, borderRadius: 24, overflow: "hidden", backgroundColor: "#000" },
  prompt: { marginHorizontal: 20, gap: 16 },
  explanation: { fontSize: 15, lineHeight: 22 },
});
