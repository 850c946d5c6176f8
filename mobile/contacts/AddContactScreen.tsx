import { useState } from "react";
import {
  ActivityIndicator,
  Keyboard,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from "react-native";
import { bilingual } from "../../core/i18n/localizedText";
import { useLocale } from "../i18n/LocaleContext";
import { canAccessAccountSettings } from "../shell/account/accountAccess";
import { FieldRule } from "../ui/feedback/FieldRule";
import { Header } from "../ui/Header";
import { NavigationGlyph } from "../ui/icons/NavigationGlyph";
import { SearchField } from "../ui/lists/SearchField";
import type { ProductRoute } from "../ui/page/contracts";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { Row } from "../ui/Row";
import { GlassMaterial } from "../ui/theme/GlassMaterial";
import { useSideBySide } from "../ui/theme/narrowWindow";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { findContact } from "./kit/findContact";
import { TypedUsernameSchema, USERNAME_RULE } from "./typedUsername";

export interface AddContactScreenProps {
  readonly route: Extract<ProductRoute, { kind: "add-contact" }>;
}

/** Finds another account of the server by its full username. */
export function AddContactScreen({ route }: AddContactScreenProps) {
  const theme = useTheme();
  const { t, choose, textAlign } = useLocale();
  const { api, instance, user, snapshot, active, push, back } = useProduct();
  const { busy, readError, runRead, setReadError } = useAction();
  const [text, setText] = useState(route.username ?? "");
  const { data: username } = TypedUsernameSchema.safeParse(text);
  const canSearch = active && !busy && canAccessAccountSettings(snapshot);

  const edit = (next: string) => {
    setText(next);
    if (readError) setReadError("");
  };
  const search = () => {
    if (!canSearch || username === undefined) return;
    Keyboard.dismiss();
    void runRead(
      (signal) => findContact(api, user, route, username, signal),
      (match) => {
        if (match) push(match);
        else setReadError(OUT_OF_DATE);
      },
    );
  };
  const sideBySide = useSideBySide();
  const leading = (name: "scan" | "qr") => (
    <NavigationGlyph name={name} size={24} color={theme.text} />
  );
  return (
    <View style={s.screen}>
      <Header title="添加朋友" subtitle={instance.name} literalSubtitle back={back} />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={s.listContent}>
        <View style={styles.search}>
          <View style={[styles.line, sideBySide]}>
            <View style={s.grow}>
              <SearchField
                inCard
                value={text}
                onChangeText={edit}
                placeholder="完整账号名"
                editable={!busy}
                onSearch={search}
              />
            </View>
            <SearchButton
              label={t("查找账号")}
              title={t("搜索")}
              busy={busy}
              disabled={!canSearch || username === undefined}
              onPress={search}
            />
          </View>
          <FieldRule rule={USERNAME_RULE} schema={TypedUsernameSchema} text={text} />
        </View>
        {readError ? (
          <Text aria-live="polite" style={[styles.error, { color: theme.secondary, textAlign }]}>
            {readError}
          </Text>
        ) : null}
        <View style={[styles.more, { borderTopColor: theme.line }]}>
          <Row
            title={choose("扫描二维码", "Scan QR Code")}
            literalTitle
            leading={leading("scan")}
            onPress={() => push({ kind: "scan-qr" })}
          />
          <Row
            title={choose("我的二维码", "My QR Code")}
            literalTitle
            subtitle={`@${user.username}`}
            literalSubtitle
            leading={leading("qr")}
            onPress={() => push({ kind: "my-qr" })}
          />
        </View>
      </ScrollView>
    </View>
  );
}

const OUT_OF_DATE = bilingual(
  "二维码已失效，请对方重新分享。",
  "This QR code is out of date. Ask the person to share it again.",
);

interface SearchButtonProps {
  readonly label: string;
  readonly title: string;
  readonly busy: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function SearchButton({ label, title, busy, disabled, onPress }: SearchButtonProps) {
  const theme = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: theme.accent },
        (pressed || (disabled && !busy)) && s.dim,
      ]}
    >
      <GlassMaterial amber radius={16} />
      {/* The title keeps its room, so that the field beside it does not move. */}
      <Text style={[styles.title, { color: theme.onAccent }, busy && styles.hidden]}>{title}</Text>
      {busy ? <ActivityIndicator color={theme.onAccent} style={styles.spinner} /> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  search: { paddingHorizontal: 20, paddingTop: 16, gap: 6 },
  line: { gap: 10, alignItems: "center" },
  error: { paddingHorizontal: 24, paddingTop: 12, fontSize: 14, lineHeight: 20 },
  more: { marginTop: 20, borderTopWidth: StyleSheet.hairlineWidth },
  button: {
    minHeight: 48,
    minWidth: 76,
    paddingHorizontal: 16,
    borderRadius: 16,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
  title: { fontSize: 15, lineHeight: 22, fontWeight: "600" },
  hidden: { opacity: 0 },
  spinner: { position: "absolute" },
});
