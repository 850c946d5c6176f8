import { memo } from "react";
import { View } from "react-native";
import { invitationShareResultLabel } from "../../core/i18n/messageTexts";
import type { Contact } from "../../core/social/contacts/contacts";
import type { InvitationSendStatus } from "../../core/social/workflows/shareGroupInvitation";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar } from "../ui/Avatar";
import { CheckCircle } from "../ui/icons/CheckCircle";
import { errorText } from "../ui/page/texts";
import { Row } from "../ui/Row";
import { s } from "../ui/theme/styles";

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
