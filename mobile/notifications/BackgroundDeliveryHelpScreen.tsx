import { ScrollView, StyleSheet, Text, View } from "react-native";
import { systemSettings } from "../../platform/systemSettings";
import { useLocale } from "../i18n/LocaleContext";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { Row } from "../ui/Row";
import { Section } from "../ui/Section";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { useBackgroundPowerState } from "./background/useBackgroundPowerState";
import { explainsBackgroundDelivery } from "./notificationBuild";

/** What to check so that messages reach a locked phone, and what the system says of it. */
export function BackgroundDeliveryHelpScreen() {
  return explainsBackgroundDelivery ? <HelpPage /> : null;
}

function HelpPage() {
  const theme = useTheme();
  const { active, back, push } = useProduct();
  const { choose, textAlign } = useLocale();
  const action = useAction();
  const disabled = !active || action.busy;
  const open = (page: () => Promise<void>) => () => void action.run(page);
  return (
    <View style={s.screen}>
      <Header
        title={choose("锁屏收信设置", "Lock-screen message settings")}
        literalTitle
        back={back}
      />
      <ScrollView contentContainerStyle={s.listContent}>
        <Section>
          <Text style={[styles.explanation, { color: theme.text, textAlign }]}>
            {choose(
              "此版本通过后台连接接收消息，系统限制可能导致延迟或停止收信。",
              "This version receives messages through a background connection. System limits may delay or stop delivery.",
            )}
          </Text>
        </Section>
        <Section title={choose("需手动核对", "Requires manual review")} literalTitle>
          <Row
            title="通知与声音"
            subtitle={choose(
              "允许通知，并检查消息类别和锁屏显示。",
              "Allow notifications, including the message category and lock-screen display.",
            )}
            literalSubtitle
            expandSubtitle
            disabled={disabled}
            onPress={() => push({ kind: "notifications" })}
          />
          <Row
            title={choose("后台运行与自启动", "Background activity and auto-start")}
            literalTitle
            subtitle={choose(
              "允许后台活动；如有“自启动”，也请开启。可在应用省电设置选择“无限制”，具体名称因手机而异。",
              "Allow background activity and auto-start if available. Choose unrestricted app battery use where offered; names vary by phone.",
            )}
            literalSubtitle
            expandSubtitle
            disabled={disabled}
            onPress={open(systemSettings.openApp)}
          />
          <Row
            title={choose("自动清理", "Automatic cleanup")}
            literalTitle
            subtitle={choose(
              "检查锁屏清理、睡眠应用或自动优化，优先将栎聊排除在清理范围外。",
              "Review lock-screen cleanup, sleeping apps or automatic optimization. Exclude Pelio Chat where possible.",
            )}
            literalSubtitle
            expandSubtitle
            disabled={disabled}
            onPress={open(openSystemSettings)}
          />
        </Section>
        <PowerSection active={active} disabled={disabled} open={open} />
        <Feedback {...action} />
      </ScrollView>
    </View>
  );
}

interface PowerSectionProps {
  readonly active: boolean;
  readonly disabled: boolean;
  readonly open: (page: () => Promise<void>) => () => void;
}

function PowerSection({ active, disabled, open }: PowerSectionProps) {
  const { choose } = useLocale();
  const { state, refresh, openBatterySettings } = useBackgroundPowerState(active);
  const notConfirmed = choose("尚未确认", "Not confirmed");
  const restriction = () => {
    if (!state) return notConfirmed;
    if (state.backgroundRestricted === null) {
      return choose("系统未提供状态", "Not reported by the system");
    }
    return state.backgroundRestricted
      ? choose("已受限制，请检查应用省电策略", "Restricted; check app battery settings")
      : choose(
          "未报告受限，不代表锁屏收信已通过",
          "No restriction reported; lock-screen delivery still needs verification",
        );
  };
  const optimization = () => {
    if (!state) return notConfirmed;
    return state.batteryOptimized
      ? choose("正在优化，休眠时可能延迟收信", "Optimized; messages may be delayed during sleep")
      : choose(
          "已不受标准电池优化限制，仍受厂商策略影响",
          "Exempt from standard optimization; vendor limits may still apply",
        );
  };
  return (
    <Section title={choose("系统读取状态", "System-reported status")} literalTitle>
      <Row
        title={choose("系统后台限制", "System Background Restriction")}
        literalTitle
        subtitle={restriction()}
        literalSubtitle
      />
      <Row
        title={choose("电池优化", "Battery Optimization")}
        literalTitle
        subtitle={optimization()}
        literalSubtitle
        expandSubtitle
        disabled={disabled}
        onPress={open(openBatterySettings)}
      />
      {state?.powerSaveMode ? (
        <Row
          title={choose("系统省电模式已开启", "System Battery Saver Is On")}
          literalTitle
          subtitle={choose("后台连接可能延迟恢复", "Background reconnection may be delayed")}
          literalSubtitle
        />
      ) : null}
      {state?.lastStopForPower ? (
        <Row
          title={choose("上次因耗电被系统停止", "Last Stopped by Power Management")}
          literalTitle
          subtitle={choose("请检查应用省电策略", "Check app battery settings")}
          literalSubtitle
        />
      ) : null}
      <Row
        title={choose("重新检查省电状态", "Retry Battery Check")}
        literalTitle
        disabled={disabled}
        onPress={refresh}
      />
    </Section>
  );
}

/** The system's own settings; the page about the app where a phone does not open them by name. */
async function openSystemSettings(): Promise<void> {
  await systemSettings
    .openIntent("android.settings.SETTINGS")
    .catch(() => systemSettings.openApp());
}

const styles = StyleSheet.create({
  explanation: { padding: 16, fontSize: 15, lineHeight: 22 },
});
