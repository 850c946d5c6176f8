import { useEffect, useRef } from "react";
import { isPageAppend } from "../../../core/kernel/PageIndex";
import type { MobileOrganizationStore } from "./ChatOrganizationStore";
import type { DirectoryItem, DirectoryLabel } from "./organizationState";

interface Run<Item> {
  readonly items: readonly Item[];
  readonly labels: ReadonlyMap<string, DirectoryLabel>;
  readonly describe: (item: Item) => DirectoryItem;
}

/** Teaches the store the names of a list; of an appended page only that page. */
export function useRememberDirectoryPage<Item>(
  store: MobileOrganizationStore | undefined,
  items: readonly Item[],
  enabled: boolean,
  describe: (item: Item) => DirectoryItem,
): void {
  const last = useRef<Run<Item>>(undefined);
  useEffect(() => {
    if (!store || !enabled) {
      last.current = undefined;
      return;
    }
    const previous = last.current;
    const goesOn =
      previous?.describe === describe &&
      previous.labels === store.getDirectory().labels &&
      isPageAppend(previous.items, items);
    store.rememberTargets(items.slice(goesOn ? previous.items.length : 0).map(describe));
    last.current = { items, labels: store.getDirectory().labels, describe };
  }, [store, items, enabled, describe]);
}
