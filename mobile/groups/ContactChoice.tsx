import { memo } from "react";
import { View } from "react-native";
import {
  type Contact,
  type InvitationSendStatus,
  invitationShareResultLabel,
} from "../../core/index";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar, errorText, Row, s } from "../ui/controls";
import { CheckCircle } from "../ui/icons/CheckCircle";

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
  const { userId, displayName } = contact;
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
        leading={<Avatar name={displayName} userId={userId} size={44} readEnabled={visible} />}
        trailing={<CheckCircle checked={checked} />}
        selected={checked}
        dividerBefore={dividerBefore}
        disabled={disabled}
        onPress={() => toggle(contact)}
      />
    </View>
  );
});
