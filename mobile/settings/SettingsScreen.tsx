import { memo, useEffect, useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import type { ApiClient } from "../../core/api/contract";
import type { InstanceDescriptor } from "../../core/kernel/instance";
import type { User } from "../../core/kernel/signInRecords";
import { readNativeAccountProfile } from "../../core/social/workflows/profilePreviews";
import { deviceFacts } from "../../platform/deviceFacts";
import { onReturn } from "../../platform/onReturn";
import { useLocale } from "../i18n/LocaleContext";
import { BackgroundDeliveryBanner } from "../notifications/BackgroundDeliveryBanner";
import { StoreUpdateSettingsRow } from "../product/updates/StoreUpdate";
import { updateStore } from "../product/updates/updateStore";
import { Feedback } from "../ui/feedback/feedback";
import { IconBadge } from "../ui/icons/IconBadge";
import { MainHeaderIcon } from "../ui/icons/MainHeaderIcon";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { ClientPrivacyLink } from "../ui/links";
import { MainHeader, MainHeaderButton } from "../ui/MainHeader";
import type { ProductContextValue } from "../ui/page/contracts";
import { useProduct } from "../ui/page/productContext";
import { useLatest } from "../ui/page/useLatest";
import { Row } from "../ui/Row";
import { Section } from "../ui/Section";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { AboutDialog } from "./AboutDialog";
import { AccountBlock } from "./AccountBlock";
import { ServerRow } from "./ServerRow";
import { settingsRows } from "./settingsRows";
import { useConfirmLogout } from "./useConfirmLogout";

/** The settings tab. */
export function SettingsScreen({ bottomInset = 0 }: { readonly bottomInset?: number }) {
  const product = useProduct();
  const { api, session, snapshot, active, ready, updateUser } = product;
  const { generation } = snapshot;

  // Another device or window may have changed the name or the photo. The profile page opens complete, too.
  useEffect(() => {
    if (!active || !ready) return undefined;
    let isCurrent = true;
    const read = async () => {
      // The profile page reads again and tells what is wrong.
      const profile = await readNativeAccountProfile(api, session).catch(() => undefined);
      if (profile && isCurrent) updateUser(profile.user);
    };
    void read();
    const unlisten = onReturn(read);
    return () => {
      isCurrent = false;
      unlisten();
    };
  }, [api, session, active, ready, generation, updateUser]);

  const latest = useLatest({ push: product.push, confirmLogout: useConfirmLogout() });
  const [stable] = useState(() => ({
    push: ((...request) => latest.current.push(...request)) as ProductContextValue["push"],
    confirmLogout: () => latest.current.confirmLogout(),
  }));
  return (
    <SettingsContent
      {...stable}
      bottomInset={bottomInset}
      active={active}
      user={product.user}
      preferences={product.preferences}
      accountPreferences={product.accountPreferences}
      settingsIssue={product.settingsIssue}
      instance={product.instance}
      api={api}
    />
  );
}

export interface SettingsContentProps
  extends Pick<
    ProductContextValue,
    "push" | "active" | "preferences" | "accountPreferences" | "settingsIssue"
  > {
  readonly confirmLogout: () => void;
  readonly bottomInset: number;
  readonly user: User;
  readonly instance: InstanceDescriptor;
  readonly api: ApiClient;
}

/** Drawn from its inputs alone, so that arriving messages leave it as it is. */
export const SettingsContent = memo(function SettingsContent({
  push,
  confirmLogout,
  bottomInset,
  active,
  user,
  preferences,
  accountPreferences,
  settingsIssue,
  instance,
  api,
}: SettingsContentProps) {
  const theme = useTheme();
  const locale = useLocale();
  const { t, choose } = locale;
  const [showsAbout, setShowsAbout] = useState(false);
  const rows = settingsRows({ locale, preferences, accountPreferences });
  const version = deviceFacts.version;
  return (
    <View style={s.screen}>
      <MainHeader
        title="设置"
        left={
          <MainHeaderButton
            label={choose("我的二维码", "My QR Code")}
            onPress={() => push({ kind: "my-qr" })}
          >
            <MainHeaderIcon name="qr" color={theme.text} />
          </MainHeaderButton>
        }
        right={
          <MainHeaderButton label={t("退出登录")} onPress={confirmLogout}>
            <NativeIcon name="logout" color={theme.text} />
          </MainHeaderButton>
        }
      />
      <ScrollView contentContainerStyle={{ paddingBottom: bottomInset + 28 }}>
        <AccountBlock user={user} onPress={() => push({ kind: "account" })} />
        <Feedback readError={settingsIssue} />
        <BackgroundDeliveryBanner />
        {rows.length > 0 ? (
          <Section>
            {rows.map(({ icon, title, subtitle, route }) => (
              <Row
                key={route.kind}
                title={title}
                subtitle={subtitle}
                literalSubtitle
                expandSubtitle
                leading={<IconBadge name={icon} glass />}
                onPress={() => push(route)}
              />
            ))}
          </Section>
        ) : null}
        <Section title="服务器">
          <ServerRow name={instance.name} address={api.serverOrigin} push={push} />
          <Row
            title={choose("服务器使用规则与隐私政策", "Server terms and privacy policy")}
            literalTitle
            leading={<IconBadge name="shield" glass />}
            onPress={() => push({ kind: "safety" })}
          />
        </Section>
        <Section>
          {updateStore ? <StoreUpdateSettingsRow /> : null}
          <ClientPrivacyLink settings serverOrigin={api.serverOrigin} />
          <Row
            title={choose("关于与开源许可", "About & Open Source Licenses")}
            literalTitle
            subtitle="Microsoft Fluent Emoji · Phosphor · Lucide"
            literalSubtitle
            leading={<IconBadge name="shield" glass />}
            onPress={() => setShowsAbout(true)}
          />
        </Section>
        <Text style={[styles.version, { color: theme.secondary }]}>
          {choose("栎聊 Pelio Chat", "Pelio Chat") + (version ? ` ${version}` : "")}
        </Text>
      </ScrollView>
      <AboutDialog visible={active && showsAbout} onClose={() => setShowsAbout(false)} />
    </View>
  );
});

const styles = StyleSheet.create({
  version: { marginTop: 20, fontSize: 12, lineHeight: 18, textAlign: "center" },
});
