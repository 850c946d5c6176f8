import { useLocale } from "../../i18n/LocaleContext";
import { IconBadge } from "../../ui/icons/IconBadge";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";

export interface PreferenceRecoveryProps {
  readonly uncertain: boolean;
  readonly reload: () => void;
  readonly busy: boolean;
}

/** The way on after a change without a sure answer. */
export function PreferenceRecovery({ uncertain, reload, busy }: PreferenceRecoveryProps) {
  const { choose } = useLocale();
  if (!uncertain || busy) return null;
  return (
    <Section
      footer={choose(
        "更改结果未确认，请先读取当前设置。",
        "The update is unconfirmed. Reload the current settings first.",
      )}
    >
      <Row
        title={choose("重新读取账号设置", "Reload account settings")}
        literalTitle
        leading={<IconBadge name="info" glass />}
        onPress={reload}
      />
    </Section>
  );
}
