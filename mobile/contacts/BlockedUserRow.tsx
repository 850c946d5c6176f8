import { memo } from "react";
import type { Contact } from "../../core/social/contacts/contacts";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar } from "../ui/Avatar";
import { HeaderButton } from "../ui/HeaderButton";
import { RowVisibility } from "../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../ui/lists/VisibleKeyStore";
import { Row } from "../ui/Row";

export interface BlockedUserRowProps {
  readonly item: Contact;
  readonly divider: boolean;
  readonly active: boolean;
  readonly visibleKeys: VisibleKeyStore;
  readonly disabled: boolean;
  /** Was unblocked here, and the server has not confirmed it yet. */
  readonly checking: boolean;
  readonly onChange: (userId: string) => void;
}

export const BlockedUserRow = memo(function BlockedUserRow({
  item,
  divider,
  active,
  visibleKeys,
  disabled,
  checking,
  onChange,
}: BlockedUserRowProps) {
  const { t } = useLocale();
  const { userId, displayName } = item;
  return (
    <Row
      title={displayName}
      literalTitle
      dividerBefore={divider}
      leading={
        <RowVisibility store={visibleKeys} id={userId}>
          {(visible) => (
            <Avatar name={displayName} userId={userId} size={56} readEnabled={active && visible} />
          )}
        </RowVisibility>
      }
      trailing={
        <HeaderButton
          title={t(checking ? "检查当前结果" : "移出")}
          disabled={disabled}
          onPress={() => onChange(userId)}
        />
      }
    />
  );
});
