import { ScrollView, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Feedback } from "../../ui/feedback/feedback";
import { IconBadge } from "../../ui/icons/IconBadge";
import { LineHeader } from "../../ui/LineHeader";
import { PreferenceSwitch } from "../../ui/PreferenceSwitch";
import { usePresenceAvailability } from "../../ui/PresenceProvider";
import { ProfileRow, Row } from "../../ui/Row";
import { RowsPlaceholder } from "../../ui/RowsPlaceholder";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { PreferenceRecovery } from "./PreferenceRecovery";
import { useServerPreferences } from "./useServerPreferences";

export function PrivacyScreen() {
  const { choose } = useLocale();
  const { p, action, uncertain, loaded, reload, change } = useServerPreferences("account");
  const { active, ready, push, user } = p;
  const showsPresence = usePresenceAvailability(user.openImUserId, active && ready);
  const privacy = p.accountPreferences?.privacy;
  const blocked = !loaded || uncertain || action.busy;
  return (
    <View style={s.screen}>
      <LineHeader title="隐私与安全" />
      <ScrollView contentContainerStyle={s.listContent}>
        <Feedback {...action} success onRetry={reload} retryLabel="重新加载" />
        <PreferenceRecovery uncertain={uncertain} reload={reload} busy={action.busy} />
        {privacy ? (
          <Section
            title="隐私与安全"
            footer="关闭后，其他账号无法通过账号名查找你。已有聊天和好友关系继续保留。"
          >
            <ProfileRow
              title="显示上线状态"
              subtitle={
                showsPresence === false
                  ? choose("服务器未开启在线状态展示", "Online status is disabled by this server")
                  : choose(
                      "关闭后，对方只能看到最近上线",
                      "When disabled, others only see last seen recently",
                    )
              }
              literalSubtitle
              leading={<IconBadge name="info" glass />}
              trailing={
                <PreferenceSwitch
                  accessibilityLabel={choose("显示上线状态", "Show online status")}
                  value={privacy.sharePresence !== false}
                  disabled={blocked || !ready || showsPresence !== true}
                  onValueChange={(value) =>
                    change({ section: "privacy", key: "sharePresence", value })
                  }
                />
              }
            />
            <ProfileRow
              title="允许账号名查找"
              leading={<IconBadge name="search" glass />}
              trailing={
                <PreferenceSwitch
                  accessibilityLabel={choose("允许账号名查找", "Allow Username Search")}
                  value={privacy.discoverable}
                  disabled={blocked}
                  onValueChange={(value) =>
                    change({ section: "privacy", key: "discoverable", value })
                  }
                />
              }
            />
          </Section>
        ) : (
          <RowsPlaceholder count={2} />
        )}
        <Section>
          <Row
            title="修改密码"
            leading={<IconBadge name="lock" glass />}
            onPress={() => push({ kind: "password" })}
          />
          <Row
            title="黑名单"
            leading={<IconBadge name="blocked" glass />}
            onPress={() => push({ kind: "blocked" })}
          />
          <Row
            title="设备"
            leading={<IconBadge name="devices" glass />}
            onPress={() => push({ kind: "devices" })}
          />
        </Section>
        <Section>
          <Row
            title={choose("规则、隐私与举报记录", "Terms, privacy and reports")}
            literalTitle
            onPress={() => push({ kind: "safety" })}
          />
          <Row
            title={choose("删除账号", "Delete account")}
            literalTitle
            danger
            onPress={() => push({ kind: "delete-account" })}
          />
        </Section>
      </ScrollView>
    </View>
  );
}
