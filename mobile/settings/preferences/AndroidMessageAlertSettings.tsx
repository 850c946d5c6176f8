import { useEffect, useState } from "react";
import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual, renderLocalizedText } from "../../../core/i18n/localizedText";
import { appState } from "../../../platform/appState";
import { deviceFacts } from "../../../platform/deviceFacts";
import { useLocale } from "../../i18n/LocaleContext";
import type { NativeMessageChannelSettings } from "../../notifications/device/messageChannels";
import { readNativeMessageChannelSettings } from "../../notifications/device/notificationDevice";
import { IconBadge } from "../../ui/icons/IconBadge";
import { Row } from "../../ui/Row";

export interface AndroidMessageAlertSettingsProps {
  /** Names the account and its sign-in. */
  readonly identity: string;
  readonly active: boolean;
  readonly sound: boolean;
  readonly onSettings: () => void;
}

interface ChannelReading {
  readonly key: string;
  readonly settings: NativeMessageChannelSettings | "failed";
}

/** Channels came with this version of Android. */
const FIRST_LEVEL_WITH_CHANNELS = 26;

const ALERTS: Readonly<Record<NativeMessageChannelSettings["alert"], LocalizedText>> = {
  blocked: bilingual("已关闭", "Disabled"),
  sound: bilingual("通知栏提醒 · 有声音", "Notification tray · Sound on"),
  silent: bilingual("通知栏提醒 · 静音", "Notification tray · Silent"),
  "important-sound": bilingual("重要提醒 · 有声音", "Important alerts · Sound on"),
  "important-silent": bilingual("重要提醒 · 静音", "Important alerts · Silent"),
  "not-created": bilingual("尚未建立", "Not created yet"),
};

const LOCKSCREEN: Readonly<Record<NativeMessageChannelSettings["lockscreen"], LocalizedText>> = {
  hidden: bilingual("不显示", "Hidden"),
  private: bilingual("隐藏内容", "Hide content"),
  public: bilingual("显示内容", "Show content"),
  unknown: bilingual("尚未确认", "Not confirmed"),
};

/** How the phone presents the app's messages: the person sets that in the system's settings. */
export function AndroidMessageAlertSettings(props: AndroidMessageAlertSettingsProps) {
  const level = deviceFacts.phone?.apiLevel ?? 0;
  return level >= FIRST_LEVEL_WITH_CHANNELS ? <AlertRows {...props} /> : null;
}

function AlertRows({ identity, active, sound, onSettings }: AndroidMessageAlertSettingsProps) {
  const { choose, language } = useLocale();
  const settings = useChannelSettings(JSON.stringify([identity, sound]), active, sound);
  const alert =
    settings === "failed"
      ? choose("读取失败", "Could not read")
      : settings
        ? renderLocalizedText(ALERTS[settings.alert], language)
        : choose("检查中…", "Checking…");
  const lockscreen = !settings || settings === "failed" ? "unknown" : settings.lockscreen;
  return (
    <>
      <Row
        title={choose("系统提醒方式", "System Alert Style")}
        literalTitle
        value={alert}
        leading={<IconBadge name="bell" glass />}
        disabled={!active}
        onPress={onSettings}
      />
      <Row
        title={choose("锁屏提醒", "Lock-screen Alerts")}
        literalTitle
        value={renderLocalizedText(LOCKSCREEN[lockscreen], language)}
        leading={<IconBadge name="lock" glass />}
        disabled={!active}
        onPress={onSettings}
        dividerBefore
      />
    </>
  );
}

/** Read again whenever the person comes back from the system's settings. */
function useChannelSettings(key: string, active: boolean, sound: boolean) {
  const [reading, setReading] = useState<ChannelReading>();
  useEffect(() => {
    if (!active) return undefined;
    let newest = 0;
    const read = async () => {
      newest += 1;
      const own = newest;
      const settings = await readNativeMessageChannelSettings(sound).catch(() => "failed" as const);
      if (own === newest) setReading({ key, settings });
    };
    const forget = () => {
      newest += 1;
    };
    void read();
    const unsubscribe = appState.subscribe((isActive) => {
      if (isActive) void read();
      else forget();
    });
    return () => {
      forget();
      unsubscribe();
    };
  }, [key, active, sound]);
  return reading?.key === key ? reading.settings : undefined;
}
