import { useState } from "react";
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
  const { value, failure, busy, reading, repeated } = useKeptReading<ReadPages<Item, Cursor>>({
    key: list,
    revision,
    read: (known) => readAsFar(load, keyOf, () => known()?.count ?? 1),
  });
  const [growth, setGrowth] = useState<Growth>();
  const { isBusy: growing = false, failure: growthFailure } =
    growth?.reading === reading ? growth : {};

  const refresh = async () => {
    setGrowth(undefined);
    if (!isReadable) return undefined;
    return reading.refresh(() => repeated(() => readAsFar(load, keyOf, () => 1)));
  };
  // Beside the readings that events lead to: a list that is read anew again and again can be read further.
  const more = async () => {
    if (!isReadable || growing || value?.cursor === undefined) return;
    const { cursor } = value;
    setGrowth({ reading, isBusy: true });
    try {
      const page = await repeated(() => load(cursor));
      reading.amend((now) => (now.cursor === cursor ? withNextPage(now, page, keyOf) : now));
      setGrowth(undefined);
    } catch (cause) {
      setGrowth({ reading, isBusy: false, failure: { cause } });
    }
  };
  const failed = failure ?? growthFailure;
  return {
    items: value?.items ?? NOTHING,
    cursor: value?.cursor,
    loaded: value !== undefined,
    busy,
    /** The next page is on its way. */
    growing,
    error: failed ? errorText(failed.cause, language) : "",
    refresh,
    retry: () => (growthFailure && !failure ? more() : refresh()),
    more,
  };
}

interface Growth {
  /** Of the list that grows. */
  readonly reading: object;
  readonly isBusy: boolean;
  readonly failure?: { readonly cause: unknown };
}

const NOTHING: readonly never[] = [];
