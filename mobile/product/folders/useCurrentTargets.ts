import { useCallback } from "react";
import type { ChatOrganizationTarget } from "../../../core/messages/organizationRecords";
import { useProduct } from "../../ui/page/productContext";

type Targets = readonly ChatOrganizationTarget[];

/**
 * Gives the chats that a folder shows. Its record keeps groups that the account has left and friends who were deleted:
 * they may come back.
 */
export function useCurrentTargets(
  hiddenFriends?: ReadonlySet<string>,
): (targets: Targets) => Targets {
  const { snapshot, deletedFriends } = useProduct();
  const { leftGroupIds } = snapshot;
  const hidden = hiddenFriends ?? deletedFriends;
  return useCallback(
    (targets) => {
      const current = targets.filter(
        ({ kind, id }) => !(kind === "group" ? leftGroupIds : hidden)?.has(id),
      );
      return current.length === targets.length ? targets : current;
    },
    [leftGroupIds, hidden],
  );
}
