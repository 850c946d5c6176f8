import { memo } from "react";
import type { ChatOrganizationTarget } from "../../../core/messages/organizationRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { HeaderButton } from "../../ui/HeaderButton";
import { Row } from "../../ui/Row";

export interface FolderEditorRowProps {
  readonly target: ChatOrganizationTarget;
  readonly divider: boolean;
  readonly disabled: boolean;
  readonly label: (target: ChatOrganizationTarget) => string;
  readonly onRemove: (target: ChatOrganizationTarget) => void;
}

/** A chat of the folder, with the button that takes it out. */
export const FolderEditorRow = memo(function FolderEditorRow({
  target,
  divider,
  disabled,
  label,
  onRemove,
}: FolderEditorRowProps) {
  const { choose } = useLocale();
  const isGroup = target.kind === "group";
  const title = label(target);
  return (
    <Row
      title={title}
      literalTitle
      subtitle={isGroup ? choose("群组", "Group") : choose("好友", "Friend")}
      dividerBefore={divider}
      leading={
        <Avatar
          name={title}
          size={44}
          {...(isGroup ? { groupId: target.id } : { userId: target.id })}
        />
      }
      trailing={
        <HeaderButton
          title={choose("移除", "Remove")}
          disabled={disabled}
          onPress={() => onRemove(target)}
        />
      }
    />
  );
});
