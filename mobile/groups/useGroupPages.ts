import { readSettled } from "../../core/social/groupReadRaces";
import type { PageLoader } from "../ui/lists/ListPager";
import { useKeptPages } from "../ui/lists/useKeptPages";
import { useProduct } from "../ui/page/productContext";

/** A list of what groups consist of. Every event of any group has it read again. */
export function useGroupPages<Item>(
  load: PageLoader<Item, string>,
  keyOf: (item: Item) => string,
  list: string,
  enabled: boolean,
) {
  const { groupsRevision, recoveryRevision } = useProduct().snapshot;
  return useKeptPages({
    load: (cursor) => readSettled(() => load(cursor)),
    keyOf,
    list,
    revision: enabled ? JSON.stringify([groupsRevision, recoveryRevision]) : undefined,
  });
}
