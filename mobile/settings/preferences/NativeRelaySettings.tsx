import { useState } from "react";
import { StyleSheet, Text } from "react-native";
import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual, renderLocalizedText } from "../../../core/i18n/localizedText";
import { useLocale } from "../../i18n/LocaleContext";
import { backgroundOnlyNotifications } from "../../notifications/notificationBuild";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import type { NativeRelayView, NotificationRelay } from "../../ui/page/notificationRelay";
import { useProduct } from "../../ui/page/productContext";
import { Section } from "../../ui/Section";
import { useTheme } from "../../ui/theme/ThemeContext";
import { KeepSignedInRow } from "./KeepSignedInRow";

/** The sign-in and the binding by which a relay forwards messages to this phone. */
export function NativeRelaySettings() {
  const { notificationRelay } = useProduct();
  if (!notificationRelay || backgroundOnlyNotifications) return null;
  return <RelaySection relay={notificationRelay} />;
}

function RelaySection({ relay }: { readonly relay: NotificationRelay }) {
  const { active } = useProduct();
  const theme = useTheme();
  const { choose, language, textAlign } = useLocale();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<LocalizedText>();
  const { view, keepSignedIn } = relay;
  const note = noteOf(view.phase);

  const change = async (wanted: boolean) => {
    setBusy(true);
    setError(undefined);
    try {
      await relay.setKeepSignedIn(wanted);
    } catch {
      // Whatever the cause, the person can only try again.
      setError(
        bilingual(
          "暂时无法确认保持登录的设置，请重试。（MOBILE-RELAY-05）",
          "Could not confirm the saved sign-in choice. Please try again. (MOBILE-RELAY-05)",
        ),
      );
    } finally {
      setBusy(false);
    }
  };
  return (
    <>
      <Section>
        <KeepSignedInRow
          value={keepSignedIn}
          disabled={!active || busy || (!keepSignedIn && view.consent !== true)}
          onChange={(wanted) => void change(wanted)}
        />
      </Section>
      {note ? (
        <>
          <Text style={[styles.note, { color: theme.secondary, textAlign }]}>
            {renderLocalizedText(note, language)}
          </Text>
          <Action
            title={choose("重新核对", "Check Again")}
            secondary
            disabled={!active || busy}
            onPress={relay.retry}
          />
        </>
      ) : null}
      <Feedback busy={busy} error={renderLocalizedText(error ?? "", language)} />
    </>
  );
}

function noteOf(phase: NativeRelayView["phase"]): LocalizedText | undefined {
  if (phase === "waiting-permission") {
    return bilingual(
      "请先允许系统通知，然后重新核对。",
      "Allow system notifications, then check again.",
    );
  }
  if (phase === "unconfirmed" || phase === "cleanup-unconfirmed") {
    return bilingual(
      "登记或旧绑定撤销尚未确认，请重新核对。",
      "Registration or removal of an old binding is unconfirmed. Check again.",
    );
  }
  return undefined;
}

const styles = StyleSheet.create({
  note: { marginTop: 8, marginHorizontal: 26, fontSize: 13, lineHeight: 19 },
});
