import { type ReactNode, useMemo } from "react";
import { Pressable, ScrollView, StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { digest } from "../../../platform/digest";
import { pictureSharing } from "../../../platform/pictureSharing";
import { useLocale } from "../../i18n/LocaleContext";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { NativeImage } from "../../ui/icons/NativeImage";
import { NavigationGlyph } from "../../ui/icons/NavigationGlyph";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { useSideBySide } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";
import { ProfileAvatar } from "../kit/ProfileAvatar";
import { createContactQr, shareContactQr } from "./contactQrImage";

/** The code that others scan to find the person. */
export function MyQrScreen() {
  const { api, instance, user, accountPreferences, push, back } = useProduct();
  const { t, choose } = useLocale();
  const theme = useTheme();
  const action = useAction();
  const { width } = useWindowDimensions();
  const sideBySide = useSideBySide();
  const side = Math.min(280, Math.max(160, width - 80));

  const { instanceId } = instance;
  const { serverOrigin: server } = api;
  const { id: userId, username } = user;
  const image = useMemo(() => {
    try {
      return createContactQr({ instanceId, server, userId, username });
    } catch {
      // The page says so in place of the code.
      return undefined;
    }
  }, [instanceId, server, userId, username]);
  const share = () => {
    if (!image) return;
    void action.run((signal) => shareContactQr(image, signal, pictureSharing, digest.randomUuid));
  };
  return (
    <View style={s.screen}>
      <Header title={choose("我的二维码", "My QR Code")} literalTitle back={back} />
      <ScrollView contentContainerStyle={[s.listContent, styles.column]}>
        <ProfileAvatar user={user} />
        <UnbrokenText
          role="heading"
          aria-level={2}
          style={[s.profileName, styles.name, { color: theme.text }]}
        >
          {user.displayName}
        </UnbrokenText>
        <Text selectable style={[styles.username, { color: theme.secondary }]}>
          {`@${username}`}
        </Text>
        {image ? (
          <View
            role="img"
            aria-label={choose("我的栎聊联系人二维码", "My Pelio Chat contact QR code")}
            style={[styles.card, { width: side, height: side }]}
          >
            <NativeImage source={image} style={styles.code} />
          </View>
        ) : (
          <Text role="alert" style={[styles.caption, { color: theme.danger }]}>
            {choose(
              "暂时无法生成二维码，请返回后重试。",
              "Could not create the QR code. Go back and try again.",
            )}
          </Text>
        )}
        <Text style={[styles.caption, { color: theme.secondary }]}>
          {choose(
            "使用栎聊扫描二维码，在「{value0}」中查找我。",
            "Scan with Pelio Chat to find me on “{value0}”.",
            { value0: instance.name },
          )}
        </Text>
        {accountPreferences?.privacy.discoverable === false ? (
          <Text style={[styles.caption, { color: theme.text }]}>
            {t("关闭后，其他账号无法通过账号名查找你。已有聊天和好友关系继续保留。")}
          </Text>
        ) : null}
        <View style={[styles.buttons, sideBySide]}>
          <QrButton
            icon={<NativeIcon name="share" size={24} color={theme.iconInk} />}
            title={choose("分享二维码", "Share QR Code")}
            disabled={action.busy || !image}
            onPress={share}
          />
          <QrButton
            icon={<NavigationGlyph name="scan" size={24} color={theme.iconInk} />}
            title={choose("扫描二维码", "Scan QR Code")}
            disabled={action.busy}
            onPress={() => push({ kind: "scan-qr" })}
          />
        </View>
        <Feedback {...action} />
      </ScrollView>
    </View>
  );
}

interface QrButtonProps {
  readonly icon: ReactNode;
  readonly title: string;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function QrButton({ icon, title, disabled, onPress }: QrButtonProps) {
  const theme = useTheme();
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: theme.surface },
        (pressed || disabled) && s.dim,
      ]}
    >
      <GlassMaterial tone="card" radius={18} />
      {icon}
      <UnbrokenText style={[styles.buttonTitle, { color: theme.text }]}>{title}</UnbrokenText>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  column: { alignItems: "center", paddingHorizontal: 20, paddingTop: 20 },
  name: { marginTop: 12 },
  username: { fontSize: 15, lineHeight: 22 },
  card: { marginTop: 20, padding: 8, borderRadius: 20, backgroundColor: "#fff" },
  code: { flex: 1 },
  caption: { marginTop: 16, maxWidth: 320, fontSize: 14, lineHeight: 21, textAlign: "center" },
  buttons: { alignSelf: "stretch", marginTop: 24, gap: 12 },
  button: {
    flex: 1,
    minHeight: 76,
    paddingHorizontal: 10,
    paddingVertical: 12,
    gap: 6,
    borderRadius: 18,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
  buttonTitle: {
    fontSize: 14,
    lineHeight: 20,
    fontWeight: "600",
    textAlign: "center",
  },
});
