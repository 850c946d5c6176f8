import { memo, type RefObject } from "react";
import type { Contact } from "../../core/social/contacts/contacts";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar } from "../ui/Avatar";
import { Row } from "../ui/Row";

export interface ContactRowProps {
  readonly contact: Contact;
  readonly title: string;
  readonly readAvatar: boolean;
  readonly dividerBefore: boolean;
  readonly disabled: boolean;
  /** Always the handler of the screen's newest drawing. */
  readonly press: RefObject<(contact: Contact) => void>;
}

export const ContactRow = memo(function ContactRow({
  contact,
  title,
  readAvatar,
  dividerBefore,
  disabled,
  press,
}: ContactRowProps) {
  const { choose } = useLocale();
  const { userId, displayName } = contact;
  const own = choose("原名：{value0}", "Original: {value0}", { value0: displayName });
  return (
    <Row
      title={title}
      literalTitle
      subtitle={title === displayName ? undefined : own}
      literalSubtitle
      leading={<Avatar name={displayName} userId={userId} size={44} readEnabled={readAvatar} />}
      chevron={false}
      dividerBefore={dividerBefore}
      disabled={disabled}
      onPress={() => press.current(contact)}
    />
  );
});
