import { useCallback, useMemo } from "react";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import { selectFolderTitles } from "../../../core/messages/chats/folderTitles";
import type { ChatOrganizationTarget } from "../../../core/messages/organizationRecords";
import { useProduct } from "../../ui/page/productContext";
import type { useFolderDraft } from "./useFolderWriting";

/** The titles that loaded chats give to the members of a folder; the id of one that is not loaded. */
export function useTargetTitles({
  lookup,
  draft,
}: Pick<ReturnType<typeof useFolderDraft>, "lookup" | "draft">) {
  const { conversations } = useProduct().snapshot;
  const targets = draft?.folder.targets;
  const { keyOf, select } = useMemo(() => {
    const keyOf = (target: ChatOrganizationTarget) =>
      lookup?.checkedTargetKey(target) ?? organizationTargetKey(target);
    return { keyOf, select: selectFolderTitles(keyOf) };
  }, [lookup]);
  const wanted = useMemo(() => new Set(targets?.map(keyOf)), [targets, keyOf]);
  const titles = select(wanted, conversations);
  return useCallback(
    (target: ChatOrganizationTarget) => titles.get(keyOf(target)) ?? target.id,
    [titles, keyOf],
  );
}
