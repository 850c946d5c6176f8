import { ScrollView, View } from "react-native";
import { renderLocalizedText } from "../../../core/i18n/localizedText";
import { deviceFacts } from "../../../platform/deviceFacts";
import { useLocale } from "../../i18n/LocaleContext";
import { AndroidNotificationGuideSettings } from "../../notifications/AndroidNotificationGuideSettings";
import { notificationPermissionFeedbackIssue } from "../../notifications/device/NativeNotificationPermissionSession";
import {
  notificationPermissionAction,
  notificationPermissionAllowsDelivery,
} from "../../notifications/device/permissionRecord";
import { useNativeNotificationPermission } from "../../notifications/device/useNativeNotificationPermission";
import { overseasAndroidNotifications } from "../../notifications/notificationBuild";
import { canAccessAccountSettings } from "../../shell/account/accountAccess";
import { Feedback } from "../../ui/feedback/feedback";
import type { GlyphName } from "../../ui/icons/glyphs";
import { IconBadge } from "../../ui/icons/IconBadge";
import { LineHeader } from "../../ui/LineHeader";
import { PreferenceSwitch } from "../../ui/PreferenceSwitch";
import { Row } from "../../ui/Row";
import { RowsPlaceholder } from "../../ui/RowsPlaceholder";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { AndroidMessageAlertSettings } from "./AndroidMessageAlertSettings";
import { BackgroundOnlineSettings } from "./BackgroundOnlineSettings";
import { NativeRelaySettings } from "./NativeRelaySettings";
import { PreferenceRecovery } from "./PreferenceRecovery";
import { permissionMessage, permissionValue } from "./permissionTexts";
import { useServerPreferences } from "./useServerPreferences";

/** Notifications and sounds: the only page that asks for the system's permission. */
export function NotificationsScreen() {
  const { choose, language } = useLocale();
  const { p, action, uncertain, loaded, reload, change } = useServerPreferences();
  const { active, ready, snapshot, instance, user } = p;
  const { generation, scope } = snapshot;
  const permission = useNativeNotificationPermission(
    JSON.stringify([instance.instanceId, user.id, scope?.scopeKey, generation]),
    active,
  );
  const relay = p.notificationRelay;
  const notifications = p.accountPreferences?.notifications;
  const status = permission.permission;

  const isIdle = active && !action.busy && !permission.busy;
  const blocked = !isIdle || !loaded || uncertain;
  const enableBlocked = blocked || (relay !== undefined && relay.view.consent === undefined);
  const enabled =
    notifications?.enabled === true &&
    (!relay || relay.view.consent === true) &&
    (!status || notificationPermissionAllowsDelivery(status));

  const setEnabled = (value: boolean) =>
    change(
      { section: "notifications", key: "enabled", value },
      value ? permission.ensureAllowed : undefined,
      relay && (() => relay.setConsent(value)),
    );

  const { issue } = permission;
  const hasFailed = issue === "check-failed" || issue === "request-failed";
  const nextStep = hasFailed ? "check" : notificationPermissionAction(status);
  const pressPermission = () => {
    action.setError("");
    action.setNotice("");
    // No page can open the browser's settings.
    if (nextStep === "settings" && deviceFacts.phone) void permission.openSettings();
    else if (nextStep !== "request") void permission.refresh();
    else if (relay && !enableBlocked) setEnabled(true);
    else void permission.request();
  };
  const message = permissionMessage(
    notificationPermissionFeedbackIssue(permission),
    status?.status,
  );
  const retry = action.readError ? reload : () => void permission.refresh();
  // A browser that has no notifications has none later either.
  const isFinal = !action.readError && issue === "unavailable" && !deviceFacts.phone;
  return (
    <View style={s.screen}>
      <LineHeader title="通知与声音" />
      <ScrollView contentContainerStyle={s.listContent}>
        <Feedback
          {...action}
          inlineNotice={message && renderLocalizedText(message, language)}
          busy={action.busy || permission.busy !== undefined}
          onRetry={isFinal ? undefined : retry}
          retryLabel="重新加载"
        />
        <PreferenceRecovery uncertain={uncertain} reload={reload} busy={action.busy} />
        <Section title="通知与声音">
          {!loaded && !ready && canAccessAccountSettings(snapshot) ? (
            <Row
              title={choose("读取账号通知设置", "Load account notification settings")}
              literalTitle
              leading={<IconBadge name="bell" glass />}
              disabled={!active || action.busy}
              onPress={reload}
            />
          ) : notifications ? null : (
            <RowsPlaceholder count={3} />
          )}
          {notifications ? (
            <>
              <SwitchRow
                title="允许通知"
                icon="bell"
                value={enabled}
                disabled={enableBlocked}
                onChange={setEnabled}
              />
              <SwitchRow
                title="声音"
                icon="music"
                value={notifications.sound}
                disabled={blocked}
                onChange={(value) => change({ section: "notifications", key: "sound", value })}
              />
              <SwitchRow
                title="消息预览"
                icon="chat"
                value={notifications.preview}
                disabled={blocked}
                onChange={(value) => change({ section: "notifications", key: "preview", value })}
              />
            </>
          ) : null}
          {isFinal ? null : (
            <Row
              title="系统通知权限"
              value={renderLocalizedText(permissionValue(permission, nextStep), language)}
              leading={<IconBadge name="settings" glass />}
              disabled={!isIdle}
              onPress={pressPermission}
            />
          )}
          {notifications ? (
            <AndroidMessageAlertSettings
              identity={JSON.stringify([instance.instanceId, user.id, generation])}
              active={isIdle}
              sound={notifications.sound}
              onSettings={() => void permission.openSettings()}
            />
          ) : null}
          {overseasAndroidNotifications ? <AndroidNotificationGuideSettings /> : null}
        </Section>
        <BackgroundOnlineSettings disabled={blocked} ensureAllowed={permission.ensureAllowed} />
        <NativeRelaySettings />
      </ScrollView>
    </View>
  );
}

interface SwitchRowProps {
  /** A Chinese source text. */
  readonly title: string;
  readonly icon: GlyphName;
  readonly value: boolean;
  readonly disabled: boolean;
  readonly onChange: (value: boolean) => void;
}

function SwitchRow({ title, icon, value, disabled, onChange }: SwitchRowProps) {
  const { t } = useLocale();
  return (
    <Row
      title={title}
      leading={<IconBadge name={icon} glass />}
      trailing={
        <PreferenceSwitch
          accessibilityLabel={t(title)}
          value={value}
          disabled={disabled}
          onValueChange={onChange}
        />
      }
    />
  );
}
