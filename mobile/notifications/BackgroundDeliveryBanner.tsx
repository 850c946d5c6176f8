import { Pressable, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { NavigationGlyph } from "../ui/icons/NavigationGlyph";
import { useProduct } from "../ui/page/productContext";
import { GlassMaterial } from "../ui/theme/GlassMaterial";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { useBackgroundPowerState } from "./background/useBackgroundPowerState";
import { explainsBackgroundDelivery } from "./notificationBuild";

/** Leads to what the person can do for messages on a locked phone, and warns when the system stands in the way. */
export function BackgroundDeliveryBanner() {
  return explainsBackgroundDelivery ? <Banner /> : null;
}

function Banner() {
  const theme = useTheme();
  const { active, push } = useProduct();
  const { choose, rtl, rowDirection, textAlign } = useLocale();
  const { state } = useBackgroundPowerState(active);
  const isRestricted = active && state?.backgroundRestricted === true;
  const title = choose("锁屏收信设置", "Lock-screen message settings");
  const hint = isRestricted
    ? choose(
        "系统已限制后台运行，请检查应用省电设置。",
        "Background activity is restricted. Check app battery settings.",
      )
    : choose(
        "允许后台运行，并检查自动清理设置。",
        "Allow background activity and review automatic cleanup.",
      );
  return (
    <Pressable
      role="button"
      aria-label={title}
      accessibilityHint={hint}
      disabled={!active}
      onPress={() => push({ kind: "background-help" })}
      style={({ pressed }) => [
        styles.banner,
        { flexDirection: rowDirection, backgroundColor: theme.surface },
        pressed && s.dim,
      ]}
    >
      <GlassMaterial tone="card" radius={18} />
      <View style={styles.icon}>
        <NativeIcon name="bell" size={22} color={isRestricted ? theme.iconInk : theme.secondary} />
      </View>
      <View style={styles.texts}>
        <Text style={[styles.title, { color: theme.text, textAlign }]}>{title}</Text>
        <Text style={[styles.hint, { color: theme.secondary, textAlign }]}>{hint}</Text>
      </View>
      <NavigationGlyph
        name={rtl ? "chevron-left" : "chevron-right"}
        size={17}
        color={theme.secondary}
      />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  banner: {
    alignItems: "center",
    gap: 16,
    marginTop: 12,
    marginHorizontal: 12,
    paddingHorizontal: 14,
    paddingVertical: 12,
    borderRadius: 18,
  },
  // As wide as the icons of the rows below.
  icon: { width: 42, alignItems: "center" },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: "500" },
  hint: { fontSize: 14, lineHeight: 20 },
});
