import { useMemo } from "react";
import { isGroupReadRaceError } from "../../core/social/groupReadRaces";
import { useHeld } from "../contacts/kit/useHeld";
import type { PageLoader } from "../ui/lists/ListPager";
import { usePage } from "../ui/lists/usePage";
import { useProduct } from "../ui/page/productContext";
import { useLatest } from "../ui/page/useLatest";
import { useDelayedBusy } from "../ui/useDelayedBusy";
import { readAsFar } from "./readAsFar";

/**
 * `usePage` for what groups consist of. `list` names one list of one sign-in: another one starts empty. Every
 * event of any group has the list read again, and until that is done the last rows stay, `outdated`. Draw them
 * `disabled` when that lasts; for the moment that it mostly takes no touch may be lost.
 */
export function useGroupPages<Item>(
  load: PageLoader<Item, string>,
  keyOf: (item: Item) => string,
  list: string,
  enabled: boolean,
) {
  const { groupsRevision, recoveryRevision } = useProduct().snapshot;
  const identity = JSON.stringify([list, groupsRevision, recoveryRevision]);
  const loadNow: PageLoader<Item, string> = (cursor) => load(cursor).catch(raceUnseen);
  const loadAgain: PageLoader<Item, string> = (cursor) => {
    const { current } = shown;
    // Its first page, and the list was there already.
    return cursor === undefined && current.list === list
      ? readAsFar(loadNow, current.length, () => shown.current.identity === identity)
      : loadNow(cursor);
  };
  const page = usePage(loadAgain, keyOf, identity, enabled);
  const { items, cursor, loaded } = page;
  const fresh = useMemo(() => (loaded ? { items, cursor } : undefined), [items, cursor, loaded]);
  const held = useHeld(fresh, list);
  const shown = useLatest({ list, identity, length: held?.items.length ?? 0 });
  const outdated = held !== undefined && !loaded;
  return {
    ...page,
    items: held?.items ?? items,
    cursor: held?.cursor,
    /** Something was read, be it before the last event. */
    loaded: held !== undefined,
    outdated,
    disabled: useDelayedBusy(outdated, SHORT_MS, 0),
    refresh: () => page.refreshWith(loadNow),
  };
}

const SHORT_MS = 400;
const HEARD_MS = 500;

/** An event has cut through a read. The page is about to hear of it and reads again, so nothing has failed. */
async function raceUnseen(cause: unknown): Promise<never> {
  if (isGroupReadRaceError(cause)) await new Promise((heard) => setTimeout(heard, HEARD_MS));
  throw cause;
}
