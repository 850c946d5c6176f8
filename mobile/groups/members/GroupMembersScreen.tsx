/*
 * Reads the group's details and mounts the member directory under a key made from the session, the
 * membership and the role.
 */
import { useProduct } from "../../ui/page/productContext";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";
import { GroupMembersDirectory } from "./GroupMembersDirectory";

/** The members of one group. Another membership or another role begins a new directory. */
export function GroupMembersScreen({ groupId }: { readonly groupId: string }) {
  const { snapshot } = useProduct();
  const workflow = useNativeGroupWorkflow(groupId);
  const { details } = workflow;
  // A promotion changes the role and so the key, which drops the typed search and the filter.
  // Missing values become null until the details arrive.
  const scope = JSON.stringify([
    snapshot.scope?.scopeKey ?? null,
    snapshot.generation,
    groupId,
    details?.createdAtMs ?? null,
    details?.selfMember?.joinedAtMs ?? null,
    details?.selfMember?.role ?? null,
    details?.hideMemberList === true,
  ]);
  return <GroupMembersDirectory key={scope} groupId={groupId} scope={scope} workflow={workflow} />;
}
