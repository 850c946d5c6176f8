import { ActivityIndicator, Pressable, StyleSheet } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import type { GlyphName } from "../../ui/icons/glyphs";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { useChatPage } from "../../ui/page/productContext";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { ChatGlassPill } from "./GlassPill";

interface DockButtonProps {
  readonly disabled?: boolean;
  /** What it is for is under way. */
  readonly working?: boolean;
  readonly onPress: () => void;
}

export function SendButton(props: DockButtonProps) {
  const { accent, onAccent } = useTheme();
  const { t } = useLocale();
  return (
    <RoundButton {...props} label={t("发送消息")} icon="send" color={onAccent} tint={accent} />
  );
}

export function AttachmentsButton(props: DockButtonProps) {
  const { t } = useLocale();
  return <RoundButton {...props} label={t("附件")} icon="plus" />;
}

/** Back to the newest messages. */
export function LatestButton(props: DockButtonProps) {
  const { choose, rtl } = useLocale();
  return (
    <RoundButton
      {...props}
      label={choose("返回最新消息", "Latest Messages")}
      icon="arrow-down"
      style={[styles.latest, { alignSelf: rtl ? "flex-start" : "flex-end" }]}
    />
  );
}

interface RoundButtonProps extends DockButtonProps {
  readonly label: string;
  readonly icon: GlyphName;
  readonly color?: string;
  readonly tint?: string;
  readonly style?: React.ComponentProps<typeof ChatGlassPill>["style"];
}

function RoundButton(props: RoundButtonProps) {
  const { label, icon, color, tint, style, disabled = false, working = false, onPress } = props;
  const theme = useTheme();
  const { active } = useChatPage();
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={working}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [style, disabled && active && styles.disabled, pressed && s.dim]}
    >
      <ChatGlassPill radius={22} interactive tintColor={tint} style={styles.round}>
        {working ? (
          <ActivityIndicator size="small" color={theme.secondary} />
        ) : (
          <NativeIcon name={icon} size={21} color={color ?? theme.text} />
        )}
      </ChatGlassPill>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  round: { width: 44, height: 44, alignItems: "center", justifyContent: "center" },
  disabled: { opacity: 0.4 },
  latest: { marginHorizontal: 24, marginBottom: 8 },
});
