import { useEffect, useRef, useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import type { AccountDevice } from "../../../core/api/accountRecords";
import type { Locale } from "../../../core/i18n/locale";
import { useLocale } from "../../i18n/LocaleContext";
import { canAccessAccountSettings } from "../../shell/account/accountAccess";
import { Feedback } from "../../ui/feedback/feedback";
import { usePrompt } from "../../ui/feedback/prompt";
import { IconBadge } from "../../ui/icons/IconBadge";
import { LineHeader } from "../../ui/LineHeader";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useProduct } from "../../ui/page/productContext";
import { Row } from "../../ui/Row";
import { RowsPlaceholder } from "../../ui/RowsPlaceholder";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { EndOfList } from "./EndOfList";
import { useDeviceList } from "./useDeviceList";

/** Where the account is signed in. */
export function DevicesScreen() {
  const { snapshot } = useProduct();
  const { choose } = useLocale();
  const identity = JSON.stringify([snapshot.scope?.scopeKey ?? null, snapshot.generation]);
  return (
    <View style={s.screen}>
      <LineHeader title="活动设备" />
      {canAccessAccountSettings(snapshot) ? (
        <DeviceList key={identity} identity={identity} />
      ) : (
        <Feedback
          inlineNotice={choose(
            "当前无法读取账号的活动设备。",
            "Active devices are currently unavailable.",
          )}
        />
      )}
    </View>
  );
}

export function DeviceList({ identity }: { readonly identity: string }) {
  const { active } = useProduct();
  const locale = useLocale();
  const { choose, textAlign } = locale;
  const theme = useTheme();
  const { page, action, unconfirmed, settled, end, confirm } = useDeviceList(identity);
  const question = useEndQuestion(end);
  const isBusy = page.busy || action.busy;

  const [place] = useState(() => new EndOfList());
  const { cursor } = page;
  const isIdle = active && !isBusy && !question.isOpen && unconfirmed === undefined;
  const next = isIdle && !page.error ? cursor : undefined;
  const loadNext = () => {
    if (next !== undefined && place.isNear(next)) void page.more();
  };

  const readsAgain = unconfirmed !== undefined || action.readError !== "";
  const note = noteOf(locale, unconfirmed !== undefined && !action.busy, settled);
  return (
    <>
      <Feedback
        {...action}
        readError={page.error || action.readError}
        busy={isBusy}
        onRetry={() => void (readsAgain ? confirm() : page.retry())}
        retryLabel="重新加载"
      />
      <ScrollView
        contentContainerStyle={s.listContent}
        refreshControl={
          <PullToRefresh onRefresh={confirm} disabled={!active || isBusy || question.isOpen} />
        }
        scrollEventThrottle={32}
        onLayout={({ nativeEvent }) => {
          place.resized(nativeEvent.layout.height);
          loadNext();
        }}
        onScroll={({ nativeEvent }) => {
          place.scrolled(nativeEvent.contentOffset.y);
          loadNext();
        }}
      >
        {!page.loaded && !page.error ? <RowsPlaceholder count={3} /> : null}
        {page.items.length > 0 ? (
          <Section
            footer={choose(
              "终止后，该设备无法继续访问账号接口或刷新登录。此前签发的通讯凭据会在到期后失效；此操作不能承诺立即断开它的通讯连接。",
              "Termination stops account API access and login refresh. Previously issued messaging credentials remain valid until expiry; this action cannot guarantee immediate disconnection.",
            )}
          >
            {page.items.map((device) => (
              <Row
                key={device.id}
                title={deviceTitle(device, locale)}
                literalTitle
                subtitle={deviceTimes(device, locale)}
                literalSubtitle
                expandSubtitle
                leading={<IconBadge name={device.platform === "web" ? "globe" : "devices"} glass />}
                disabled={device.current || isBusy || unconfirmed !== undefined}
                onPress={device.current ? undefined : () => question.ask(device)}
              />
            ))}
            {note ? (
              <Text aria-live="polite" style={[styles.note, { color: theme.secondary, textAlign }]}>
                {note}
              </Text>
            ) : null}
          </Section>
        ) : null}
        {next === undefined ? null : (
          <View
            key={next}
            style={styles.end}
            onLayout={({ nativeEvent }) => {
              place.placed(next, nativeEvent.layout.y);
              loadNext();
            }}
          />
        )}
      </ScrollView>
    </>
  );
}

/** Asks before a sign-in is ended. The question goes with the page's time in front. */
function useEndQuestion(end: (device: AccountDevice) => void) {
  const { active } = useProduct();
  const locale = useLocale();
  const { choose, t } = locale;
  const prompt = usePrompt();
  const [isOpen, setIsOpen] = useState(false);
  const withdraw = useRef<() => void>(undefined);
  // Both when the page goes and when it comes back.
  useEffect(() => {
    return () => {
      withdraw.current?.();
      withdraw.current = undefined;
      setIsOpen(false);
    };
  }, [active]);

  const ask = (device: AccountDevice) => {
    const answered = (then?: () => void) => () => {
      withdraw.current = undefined;
      setIsOpen(false);
      then?.();
    };
    setIsOpen(true);
    withdraw.current = prompt(
      t("终止此会话"),
      // Many look alike, and they move up when one has gone.
      `${choose("确认终止此设备的账号会话？", "Terminate this device session?")}\n${deviceTimes(device, locale)}`,
      [
        { text: t("取消"), style: "cancel", onPress: answered() },
        { text: t("终止此会话"), style: "destructive", onPress: answered(() => end(device)) },
      ],
      { onDismiss: answered() },
    );
  };
  return { isOpen, ask };
}

function noteOf({ choose }: Locale, isInDoubt: boolean, settled: "active" | "ended" | undefined) {
  if (isInDoubt) {
    return choose("此登录会话状态尚未确认。", "The status of this session is unconfirmed.");
  }
  if (settled === "active") {
    return choose("此登录会话仍然有效。", "This login session is still active.");
  }
  return settled && choose("已终止账号会话。", "Account session terminated.");
}

function deviceTitle({ platform, current }: AccountDevice, { choose }: Locale): string {
  const names: Readonly<Record<string, string>> = {
    web: choose("浏览器", "Web Browser"),
    android: "Android",
    ios: "iOS",
  };
  const name = names[platform] ?? platform;
  return current ? `${name} · ${choose("当前设备", "This Device")}` : name;
}

function deviceTimes({ createdAtMs, expiresAtMs }: AccountDevice, locale: Locale): string {
  const format = new Intl.DateTimeFormat(locale.language, {
    dateStyle: "medium",
    timeStyle: "short",
  });
  const { choose } = locale;
  return [
    `${choose("登录于", "Signed in")} ${format.format(createdAtMs)}`,
    `${choose("到期于", "Expires")} ${format.format(expiresAtMs)}`,
  ].join("\n");
}

const styles = StyleSheet.create({
  note: { paddingHorizontal: 16, paddingVertical: 12, fontSize: 13, lineHeight: 19 },
  end: { height: 1 },
});
