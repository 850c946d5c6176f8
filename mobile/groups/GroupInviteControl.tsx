import { type ReactNode, useEffect, useState } from "react";
import { canReadGroupMembers } from "../../core/social/groupPermissions";
import type { GroupDetails } from "../../core/social/groupRecords";
import { useLocale } from "../i18n/LocaleContext";
import { Feedback } from "../ui/feedback/feedback";
import { useProduct } from "../ui/page/productContext";
import { GroupContactPicker } from "./GroupContactPicker";

export interface GroupInviteControlProps {
  readonly details: GroupDetails;
  /** Draws the control that opens the sheet. */
  readonly children: (open: () => void) => ReactNode;
}

/** Invites friends into a group from any of its pages. */
export function GroupInviteControl({ details, children }: GroupInviteControlProps) {
  const { snapshot, active } = useProduct();
  const { choose } = useLocale();
  const [openKey, setOpenKey] = useState<string>();
  const [shared, setShared] = useState(false);
  // Another login or another group under the same id takes the sheet away.
  const key = JSON.stringify([
    snapshot.scope?.scopeKey ?? null,
    snapshot.generation,
    details.id,
    details.createdAtMs,
  ]);
  useEffect(() => {
    if (active) return;
    setOpenKey(undefined);
    setShared(false);
  }, [active]);

  const open = () => {
    setShared(false);
    setOpenKey(key);
  };
  const close = () => setOpenKey(undefined);
  return (
    <>
      {children(open)}
      {active && openKey === key && canReadGroupMembers(details) ? (
        <GroupContactPicker
          key={key}
          mode="invite"
          scope={key}
          details={details}
          close={close}
          sent={() => {
            close();
            setShared(true);
          }}
        />
      ) : null}
      <Feedback notice={shared ? choose("已分享", "Shared") : undefined} success />
    </>
  );
}
