import { useLocale } from "../../i18n/LocaleContext";
import { errorText } from "../page/texts";
import { useKeptReading } from "../page/useKeptReading";
import type { PageLoader } from "./ListPager";
import { type ReadPages, readAsFar, withNextPage } from "./readPages";

export interface KeptPagesOptions<Item, Cursor> {
  readonly load: PageLoader<Item, Cursor>;
  readonly keyOf: (item: Item) => string;
  /** Names the list, for one sign-in: another one starts empty. */
  readonly list: string;
  /** Another one whenever the list may have changed; undefined while it can't be read. */
  readonly revision: string | undefined;
}

/** A list of the server, read page by page. Whatever happens its rows stay until newer ones are there. */
export function useKeptPages<Item, Cursor = string>({
  load,
  keyOf,
  list,
  revision,
}: KeptPagesOptions<Item, Cursor>) {
  const { language } = useLocale();
  const isReadable = revision !== undefined;
  const { value, failure, busy, reading } = useKeptReading<ReadPages<Item, Cursor>>({
    key: list,
    revision,
    read: (known) => readAsFar(load, keyOf, () => known()?.count ?? 1),
  });
  // A reading of its own: a list that is read anew again and again can be read further all the same.
  const next = useKeptReading<boolean>({
    key: list,
    revision: undefined,
    read: async () => {
      const cursor = reading.getSnapshot().value?.cursor;
      if (cursor === undefined) return false;
      const page = await load(cursor);
      reading.amend((now) => (now.cursor === cursor ? withNextPage(now, page, keyOf) : now));
      return true;
    },
  });

  const failed = failure ?? next.failure;
  const refresh = async () =>
    isReadable ? reading.refresh(() => readAsFar(load, keyOf, () => 1)) : undefined;
  const more = async () => (isReadable && !next.busy ? next.reading.refresh() : undefined);
  return {
    items: value?.items ?? NOTHING,
    cursor: value?.cursor,
    loaded: value !== undefined,
    busy,
    /** The next page is on its way. */
    growing: next.busy,
    error: isReadable && failed ? errorText(failed.cause, language) : "",
    refresh,
    retry: async () => (failure || !next.failure ? refresh() : more()),
    more,
  };
}

const NOTHING: readonly never[] = [];
