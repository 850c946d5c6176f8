import { deviceFacts } from "../../../platform/deviceFacts";
import { systemSettings } from "../../../platform/systemSettings";
import { useLocale } from "../../i18n/LocaleContext";
import type { BackgroundPowerState } from "../../notifications/background/powerState";
import { useBackgroundPowerState } from "../../notifications/background/useBackgroundPowerState";
import { backgroundOnlyNotifications } from "../../notifications/notificationBuild";
import { Feedback } from "../../ui/feedback/feedback";
import { IconBadge } from "../../ui/icons/IconBadge";
import { PreferenceSwitch } from "../../ui/PreferenceSwitch";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { KeepSignedInRow } from "./KeepSignedInRow";
import { usesHealthyRemoteTransport } from "./remoteTransport";
import type { BeforeChange } from "./useServerPreferences";

export interface BackgroundOnlineSettingsProps {
  /** The preferences can't be changed now. */
  readonly disabled: boolean;
  readonly ensureAllowed: BeforeChange;
}

/** Whether messages reach a locked phone, and what the system has against it. A browser only keeps the sign-in. */
export function BackgroundOnlineSettings(props: BackgroundOnlineSettingsProps) {
  return deviceFacts.phone ? <BackgroundOnlineSection {...props} /> : <BrowserSection />;
}

function BrowserSection() {
  const { active, backgroundLogin } = useProduct();
  const action = useAction();
  return backgroundLogin ? (
    <Section>
      <KeepSignedInRow
        value={backgroundLogin.enabled}
        disabled={!active || action.busy}
        onChange={(value) => void action.run(() => backgroundLogin.setEnabled(value))}
      />
      <Feedback {...action} />
    </Section>
  ) : null;
}

function BackgroundOnlineSection({ disabled, ensureAllowed }: BackgroundOnlineSettingsProps) {
  const p = useProduct();
  const { active, ready, backgroundOnline, backgroundLogin, push } = p;
  const { choose } = useLocale();
  const action = useAction();
  const power = useBackgroundPowerState(active);
  const isIdle = active && !action.busy;
  const wantsNotifications = p.accountPreferences?.notifications.enabled ?? false;
  const usesFcm = p.notificationRelay?.view.provider === "fcm";

  const onlineState = useOnlineState(wantsNotifications);
  const remoteState = useRemoteState();

  const retry = () =>
    void action.run(async (signal) => {
      if ((await ensureAllowed(signal)) && !signal.aborted) {
        await backgroundOnline.setEnabled(true, signal);
      }
    });
  return (
    <Section title={choose("后台在线", "Background Online")} literalTitle>
      <Row
        title={
          usesFcm
            ? choose("锁屏收信备用连接", "Lock-screen fallback (Background Online)")
            : choose("锁屏保障（后台在线）", "Lock-screen fallback (Background Online)")
        }
        literalTitle
        subtitle={onlineState}
        literalSubtitle
        leading={<IconBadge name="bell" glass />}
        trailing={
          usesFcm ? undefined : (
            <PreferenceSwitch
              accessibilityLabel={choose("后台在线模式", "Background Online Mode")}
              value={backgroundOnline.enabled}
              disabled
            />
          )
        }
      />
      {backgroundOnlyNotifications && backgroundLogin ? (
        <KeepSignedInRow
          value={backgroundLogin.enabled}
          disabled={!isIdle}
          onChange={(value) => void action.run(() => backgroundLogin.setEnabled(value))}
        />
      ) : null}
      {usesFcm && wantsNotifications ? (
        <Row
          title={choose("Google 远程通知", "Google Remote Notifications")}
          literalTitle
          value={remoteState}
          chevron={false}
        />
      ) : null}
      {wantsNotifications && backgroundOnline.available && !backgroundOnline.enabled ? (
        <Row
          title={choose("重新开启后台在线", "Retry background online")}
          literalTitle
          disabled={disabled || action.busy || !ready}
          onPress={retry}
        />
      ) : null}
      <Row
        title={choose("应用后台与省电设置", "App Background & Battery Settings")}
        literalTitle
        leading={<IconBadge name="settings" glass />}
        disabled={!isIdle}
        onPress={() => void action.run(systemSettings.openApp)}
      />
      {backgroundOnlyNotifications ? (
        <Row
          title={choose("锁屏收信设置", "Lock-screen message settings")}
          literalTitle
          leading={<IconBadge name="bell" glass />}
          disabled={!isIdle}
          onPress={() => push({ kind: "background-help" })}
        />
      ) : null}
      <PowerRows
        state={power.state}
        disabled={!isIdle}
        openBatterySettings={() => void action.run(power.openBatterySettings)}
      />
      {power.failed ? (
        <Row
          title={choose("重新检查省电状态", "Retry Battery Check")}
          literalTitle
          disabled={!isIdle}
          onPress={power.refresh}
        />
      ) : null}
      <Feedback {...action} />
    </Section>
  );
}

function useOnlineState(wantsNotifications: boolean): string {
  const { ready, backgroundOnline } = useProduct();
  const { choose } = useLocale();
  if (!backgroundOnline.available) return choose("暂不可用", "Currently unavailable");
  if (backgroundOnline.enabled) {
    return ready ? choose("已连接", "Connected") : choose("等待连接", "Waiting for connection");
  }
  return wantsNotifications ? choose("待恢复", "Pending") : choose("已关闭", "Disabled");
}

function useRemoteState(): string {
  const { snapshot, notificationRelay } = useProduct();
  const { choose } = useLocale();
  const view = notificationRelay?.view;
  const phase = view?.fcmHealth?.phase;
  if (phase === "available" && usesHealthyRemoteTransport(snapshot, view)) {
    return choose("已确认可达", "Reachable");
  }
  return phase === "checking"
    ? choose("检查中…", "Checking…")
    : choose("尚未确认", "Not confirmed");
}

interface PowerRowsProps {
  readonly state: BackgroundPowerState | undefined;
  readonly disabled: boolean;
  readonly openBatterySettings: () => void;
}

function PowerRows({ state, disabled, openBatterySettings }: PowerRowsProps) {
  const { choose } = useLocale();
  const unknown = choose("尚未确认", "Not confirmed");
  const restriction = () => {
    if (!state) return unknown;
    if (state.backgroundRestricted === null) {
      return choose("系统未提供状态", "Not reported by the system");
    }
    return state.backgroundRestricted
      ? choose("已受限", "Restricted")
      : choose("未报告受限", "No restriction reported");
  };
  const optimization = () => {
    if (!state) return unknown;
    return state.batteryOptimized ? choose("已开启", "Enabled") : choose("已豁免", "Exempt");
  };
  return (
    <>
      <Row
        title={choose("系统后台限制", "System Background Restriction")}
        literalTitle
        value={restriction()}
        chevron={false}
      />
      <Row
        title={choose("电池优化", "Battery Optimization")}
        literalTitle
        value={optimization()}
        disabled={disabled}
        onPress={openBatterySettings}
      />
      {state?.powerSaveMode ? (
        <Row
          title={choose("系统省电模式已开启", "System Battery Saver Is On")}
          literalTitle
          chevron={false}
        />
      ) : null}
      {state?.lastStopForPower ? (
        <Row
          title={choose("上次因耗电被系统停止", "Last Stopped by Power Management")}
          literalTitle
          chevron={false}
        />
      ) : null}
    </>
  );
}
