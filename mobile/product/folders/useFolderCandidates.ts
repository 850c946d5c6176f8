import { useEffect, useMemo } from "react";
import type { Contact } from "../../../core/social/contacts/contacts";
import type { GroupSummary } from "../../../core/social/groupRecords";
import { jsonKey } from "../../../lib/jsonKey";
import { usePage } from "../../ui/lists/usePage";
import { useProduct } from "../../ui/page/productContext";
import type { MobileOrganizationStore } from "./ChatOrganizationStore";
import type { DirectoryItem } from "./organizationState";

export type MembersTab = "friends" | "groups" | "selected";

const PAGE = 30;
const pageRequest = (cursor: string | undefined) => ({
  limit: PAGE,
  ...(cursor !== undefined && { cursor }),
});

const friendItem = ({ userId, displayName, remark }: Contact): DirectoryItem => ({
  target: { kind: "user", id: userId },
  originalTitle: displayName,
  legacyRemark: remark,
});
const groupItem = ({ id, name }: GroupSummary): DirectoryItem => ({
  target: { kind: "group", id },
  originalTitle: name,
});

/** The friends and groups that a folder can hold, read while their tab is open. */
export function useFolderCandidates(tab: MembersTab, store: MobileOrganizationStore | undefined) {
  const { session, snapshot, active, ready } = useProduct();
  const { scope, generation, contactsRevision, groupsRevision, recoveryRevision } = snapshot;
  const scopeKey = scope?.scopeKey ?? null;
  const mayRead = ready && active;
  const friends = usePage(
    (cursor) => session.listFriends(pageRequest(cursor)),
    ({ userId }) => userId,
    jsonKey(scopeKey, generation, contactsRevision, recoveryRevision),
    mayRead && tab === "friends",
  );
  const groups = usePage(
    (cursor) => session.listJoinedGroups(pageRequest(cursor)),
    ({ id }) => id,
    jsonKey(scopeKey, generation, groupsRevision, recoveryRevision),
    mayRead && tab === "groups",
  );
  const friendItems = useMemo(() => friends.items.map(friendItem), [friends.items]);
  const groupItems = useMemo(() => groups.items.map(groupItem), [groups.items]);
  useEffect(() => {
    store?.rememberTargets([...friendItems, ...groupItems]);
  }, [store, friendItems, groupItems]);
  return {
    friends: { ...friends, items: friendItems },
    groups: { ...groups, items: groupItems },
  };
}
