import { useEffect, useMemo } from "react";
import type { Contact } from "../../../core/social/contacts/contacts";
import type { GroupSummary } from "../../../core/social/groupRecords";
import { jsonKey } from "../../../lib/jsonKey";
import { useKeptPages } from "../../ui/lists/useKeptPages";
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
  const list = jsonKey(scopeKey, generation);
  const friends = useKeptPages({
    load: (cursor: string | undefined) => session.listFriends(pageRequest(cursor)),
    keyOf: ({ userId }) => userId,
    list,
    revision:
      mayRead && tab === "friends" ? jsonKey(contactsRevision, recoveryRevision) : undefined,
  });
  const groups = useKeptPages({
    load: (cursor: string | undefined) => session.listJoinedGroups(pageRequest(cursor)),
    keyOf: ({ id }) => id,
    list,
    revision: mayRead && tab === "groups" ? jsonKey(groupsRevision, recoveryRevision) : undefined,
  });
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
