import { memo } from "react";
import { StyleSheet, View } from "react-native";
import {
  type Contact,
  type InvitationSendStatus,
  invitationShareResultLabel,
} from "../../core/index";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar, errorText, NativeIcon, Row, s, useTheme } from "../ui/controls";
import { GlassMaterial } from "../ui/GlassMaterial";

export interface ContactChoiceProps {
  readonly contact: Contact;
  readonly title: string;
  readonly visible: boolean;
  readonly dividerBefore: boolean;
  /** How the last invitation went. */
  readonly result: InvitationSendStatus | undefined;
  readonly checked: boolean;
  readonly disabled: boolean;
  readonly toggle: (contact: Contact) => void;
}

/** A friend in the list to choose from. */
export const ContactChoice = memo(function ContactChoice({
  contact,
  title,
  visible,
  dividerBefore,
  result,
  checked,
  disabled,
  toggle,
}: ContactChoiceProps) {
  const { language } = useLocale();
  const subtitle =
    result?.status === "not-sent"
      ? errorText(result.cause, language)
      : result && invitationShareResultLabel(result, language);
  return (
    <View style={disabled && s.dim}>
      <Row
        title={title}
        literalTitle
        subtitle={subtitle}
        literalSubtitle
        expandSubtitle
        leading={<Avatar name={title} userId={contact.userId} size={44} readEnabled={visible} />}
        trailing={<CheckCircle checked={checked} />}
        selected={checked}
        dividerBefore={dividerBefore}
        disabled={disabled}
        onPress={() => toggle(contact)}
      />
    </View>
  );
});

function CheckCircle({ checked }: { readonly checked: boolean }) {
  const theme = useTheme();
  return (
    <View
      style={[
        styles.circle,
        checked ? { borderColor: theme.accent } : { borderColor: theme.iconSecondary },
      ]}
    >
      {checked ? (
        <>
          <View style={[StyleSheet.absoluteFill, { backgroundColor: theme.accent }]} />
          <GlassMaterial amber radius={12} />
          <NativeIcon name="check" size={15} color={theme.onAccent} />
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  circle: {
    width: 24,
    height: 24,
    borderRadius: 12,
    borderWidth: 1.5,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
});
