import { type ComponentProps, useEffect, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { z } from "zod";
import { bilingual } from "../../../core/i18n/localizedText";
import { PasswordSchema } from "../../../core/kernel/signInRecords";
import { againWhenBack } from "../../../core/session/comingBack";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { rememberedPasswords } from "../../shell/account/passwordsOnDevice";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { FieldRule } from "../../ui/feedback/FieldRule";
import { FormNotice } from "../../ui/feedback/FormNotice";
import { Feedback } from "../../ui/feedback/feedback";
import { IconBadge } from "../../ui/icons/IconBadge";
import { LineHeader } from "../../ui/LineHeader";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { s } from "../../ui/theme/styles";
import {
  isPasswordChangeReady,
  isPasswordRefusal,
  isPasswordUnconfirmed,
  MAX_PASSWORD_LENGTH,
  markPasswordUnconfirmed,
  PASSWORD_RULE,
} from "./passwordChange";

const EMPTY = { current: "", wanted: "", again: "" };

const CHANGED = bilingual(
  "密码已更改，其他设备的账号会话已终止。此前签发的通讯凭据将在到期后失效。",
  "Password changed. Other account sessions were terminated. Previously issued messaging credentials remain valid until expiry.",
);
const NOT_REMEMBERED = bilingual(
  "密码已更改，但本机保存的密码未能更新。",
  "Password changed, but the saved password could not be updated.",
);

export function PasswordScreen() {
  const { api, session, snapshot, instance, user, active, logout } = useProduct();
  const { choose } = useLocale();
  const action = useAction();
  const [texts, setTexts] = useState(EMPTY);
  const [, drawAgain] = useState(0);
  const unconfirmed = isPasswordUnconfirmed(api);

  // What was typed does not outlive the page's time in front.
  useEffect(() => {
    if (!active) setTexts(EMPTY);
  }, [active]);

  // Nobody expects a new password that comes an hour later.
  const isAway = snapshot.phase === "reconnecting";
  const isReady = !isAway && isPasswordChangeReady(texts.current, texts.wanted, texts.again);
  const change = () =>
    void action.run(
      async () => {
        const { current: currentPassword, wanted: newPassword } = texts;
        try {
          const requestId = digest.randomUuid();
          await againWhenBack(session, undefined, () =>
            api.changePassword({ currentPassword, newPassword }, undefined, requestId),
          );
        } catch (failure) {
          if (!isPasswordRefusal(failure)) markPasswordUnconfirmed(api);
          throw failure;
        } finally {
          setTexts(EMPTY);
          drawAgain((count) => count + 1);
        }
        const server = { serverOrigin: api.serverOrigin, instanceId: instance.instanceId };
        try {
          const remembered = await rememberedPasswords.readRememberedPassword(
            server,
            user.username,
          );
          if (remembered !== undefined) {
            await rememberedPasswords.saveRememberedPassword(server, user.username, newPassword);
          }
        } catch {
          action.setError(NOT_REMEMBERED);
        }
      },
      () => action.setNotice(CHANGED),
    );

  const field = (
    name: keyof typeof EMPTY,
    label: string,
    autoComplete: ComponentProps<typeof Field>["autoComplete"],
  ) => (
    <Field
      label={label}
      value={texts[name]}
      onChangeText={(text) => setTexts((typed) => ({ ...typed, [name]: text }))}
      secureTextEntry
      autoCapitalize="none"
      autoComplete={autoComplete}
      maxLength={MAX_PASSWORD_LENGTH}
      editable={!action.busy && !unconfirmed}
    />
  );
  return (
    <View style={s.screen}>
      <LineHeader title="修改密码" />
      <ScrollView
        contentContainerStyle={[s.listContent, styles.form]}
        keyboardShouldPersistTaps="handled"
      >
        <View style={styles.badge}>
          <IconBadge name="lock" size={72} glass />
        </View>
        {field("current", "当前密码", "current-password")}
        {field("wanted", "新密码", "new-password")}
        <FieldRule rule={PASSWORD_RULE} schema={PasswordSchema} text={texts.wanted} />
        <FieldRule
          rule="新密码不能与当前密码相同。"
          schema={z.string().refine((text) => text !== texts.current)}
          text={texts.wanted}
        />
        {field("again", "再次输入新密码", "new-password")}
        <FieldRule
          rule="两次输入的新密码不一致。"
          schema={z.literal(texts.wanted)}
          text={texts.again}
        />
        <Feedback {...action} success />
        {unconfirmed ? (
          <>
            <FormNotice
              inlineNotice={choose(
                "密码可能已更改。请退出后使用新密码登录确认；若新密码无效，再使用原密码。",
                "Your password may have changed. Sign out and try the new password; if it fails, try the previous password.",
              )}
            />
            <Action title="退出登录" disabled={action.busy} onPress={() => void logout()} />
          </>
        ) : (
          <Action
            title="修改密码"
            disabled={!isReady || action.busy}
            working={action.busy}
            onPress={change}
          />
        )}
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  form: { paddingHorizontal: 20, paddingTop: 20, gap: 16 },
  badge: { alignItems: "center" },
});
