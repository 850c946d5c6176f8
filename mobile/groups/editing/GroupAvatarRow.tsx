import { canManageGroup } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { IconBadge } from "../../ui/icons/IconBadge";
import { useProduct } from "../../ui/page/productContext";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { useNativeGroupDrafts } from "../workflow/NativeGroupWorkflowProvider";
import { useGroupAvatarState } from "./useGroupAvatar";

export interface GroupAvatarRowProps {
  readonly details: GroupDetails;
  readonly disabled: boolean;
}

/** Leads to the group's photo. A change without a sure outcome can always be looked at. */
export function GroupAvatarRow({ details, disabled }: GroupAvatarRowProps) {
  const { session, active, ready, push } = useProduct();
  const { choose } = useLocale();
  const { management } = useNativeGroupDrafts();
  const { clientOperationId, phase, busy } = useGroupAvatarState(management.get(details.id).avatar);
  const isOpen = clientOperationId !== undefined;
  if (!session.supportsGroupAvatar || !(canManageGroup(details) || isOpen)) return null;
  return (
    <Section>
      <Row
        title={
          isOpen && phase !== "confirmed"
            ? choose("查看群头像操作", "Review Group Photo Update")
            : choose("群头像", "Group Photo")
        }
        literalTitle
        leading={<IconBadge name="image" glass />}
        disabled={!active || !ready || busy || (disabled && !isOpen)}
        onPress={() => push({ kind: "group-avatar", groupId: details.id })}
      />
    </Section>
  );
}
