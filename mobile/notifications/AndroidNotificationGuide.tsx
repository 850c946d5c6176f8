import { useCallback, useEffect, useRef, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { appState } from "../../platform/appState";
import { deviceFacts } from "../../platform/deviceFacts";
import { digest } from "../../platform/digest";
import { secureStore } from "../../platform/secureStore";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { DialogWindow } from "../ui/feedback/DialogWindow";
import { FeedbackCard } from "../ui/feedback/FeedbackCard";
import { Feedback } from "../ui/feedback/feedback";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { useTheme } from "../ui/theme/ThemeContext";
import { requestNotificationPermission } from "./device/notificationDevice";
import { asksForAutostart } from "./guideSettings";
import { createNotificationGuide } from "./notificationGuide";

const { hasSeenNotificationGuide, markNotificationGuideSeen } = createNotificationGuide(
  secureStore,
  digest.sha256Hex,
);

const { phone } = deviceFacts;

type Choice = "enable" | "later";

/** Explains, once for every account on the device, where the system decides about notifications. */
export function AndroidNotificationGuide({ scope }: { readonly scope: string }) {
  const theme = useTheme();
  const { push, notificationRelay } = useProduct();
  const { choose, textAlign } = useLocale();
  const action = useAction();
  const { isShown, hide, markSeen } = useGuide(scope);
  const decide = (choice: Choice) => () =>
    void action.run(
      async (signal) => {
        await markSeen();
        await finishNotificationGuide(choice, signal);
      },
      () => {
        hide();
        if (choice === "enable") push({ kind: "notifications" });
      },
    );

  const title = choose("通知与声音", "Notifications & Sounds");
  const paragraphs = [
    choose(
      "在系统通知设置中，你可以选择是否显示锁屏提醒和桌面角标。",
      "Choose whether to show lock-screen alerts and app icon badges in notification settings.",
    ),
  ];
  if (phone && asksForAutostart(phone)) {
    paragraphs.push(
      choose(
        "在自启动设置中找到{appName}，选择是否允许后台自启动。",
        "Find {appName} in Autostart and choose whether to allow background autostart.",
        { appName: deviceFacts.applicationName || "Pelio Chat" },
      ),
    );
  }
  if (notificationRelay) {
    paragraphs.push(
      choose(
        "接收离线推送和保持设备登录是两个选项，可以在「通知与声音」中分别开启。",
        "Offline push and keeping this device signed in are separate choices in Notifications & Sounds.",
      ),
    );
  }
  return (
    <DialogWindow visible={isShown} label={title} onClose={decide("later")}>
      <FeedbackCard title={title}>
        <View style={styles.content}>
          {paragraphs.map((text) => (
            <Text key={text} style={[styles.paragraph, { color: theme.text, textAlign }]}>
              {text}
            </Text>
          ))}
          <Feedback {...action} />
          <Action
            title={choose("开启通知", "Enable notifications")}
            disabled={action.busy}
            onPress={decide("enable")}
          />
          <Action
            secondary
            title={choose("稍后", "Not now")}
            disabled={action.busy}
            onPress={decide("later")}
          />
        </View>
      </FeedbackCard>
    </DialogWindow>
  );
}

async function finishNotificationGuide(choice: Choice, signal: AbortSignal): Promise<void> {
  if (choice === "enable" && !signal.aborted) await requestNotificationPermission(signal);
}

/** Shown once the app is in front and the account is known not to have seen it. */
function useGuide(scope: string) {
  const [isShown, setIsShown] = useState(false);
  const marking = useRef<Promise<void>>(undefined);
  const markSeen = useCallback(() => {
    marking.current ??= markNotificationGuideSeen(scope).catch(() => {
      console.warn("[Pelio Chat] MOBILE-NOT-G02: notification guide choice may repeat");
    });
    return marking.current;
  }, [scope]);

  useEffect(() => {
    let isMounted = true;
    const check = async () => {
      if (marking.current) return;
      try {
        const isNew = !(await hasSeenNotificationGuide(scope));
        if (isNew && isMounted && appState.isActive()) setIsShown(true);
      } catch {
        console.warn("[Pelio Chat] MOBILE-NOT-G01: notification guide state unavailable");
      }
    };
    if (appState.isActive()) void check();
    const unsubscribe = appState.subscribe((active) => {
      if (active) void check();
    });
    return () => {
      isMounted = false;
      unsubscribe();
    };
  }, [scope]);
  // Seen is seen, whatever the person then chooses.
  useEffect(() => {
    if (isShown) void markSeen();
  }, [isShown, markSeen]);

  const hide = useCallback(() => setIsShown(false), []);
  return { isShown, hide, markSeen };
}

const styles = StyleSheet.create({
  content: { gap: 12 },
  paragraph: { fontSize: 15, lineHeight: 22 },
});
