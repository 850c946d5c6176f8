import { mergePagesBy } from "../../../core/kernel/PageIndex";
import type { Page, PageLoader } from "./ListPager";

/** The pages of a list that were read so far, as one. */
export interface ReadPages<Item, Cursor> {
  readonly items: readonly Item[];
  /** Of the next page. */
  readonly cursor: Cursor | undefined;
  readonly count: number;
}

export function withNextPage<Item, Cursor>(
  { items, count }: ReadPages<Item, Cursor>,
  page: Page<Item, Cursor>,
  keyOf: (item: Item) => string,
): ReadPages<Item, Cursor> {
  return {
    items: mergePagesBy(keyOf)(items, page.items),
    cursor: page.nextCursor,
    count: count + 1,
  };
}

/**
 * Reads a list from its beginning, as far as it was: one that is read again does not shrink under the person who has
 * scrolled through it. It may be read further meanwhile.
 */
export async function readAsFar<Item, Cursor>(
  load: PageLoader<Item, Cursor>,
  keyOf: (item: Item) => string,
  wantedPages: () => number,
): Promise<ReadPages<Item, Cursor>> {
  let pages: ReadPages<Item, Cursor> = { items: [], cursor: undefined, count: 0 };
  do {
    pages = withNextPage(pages, await load(pages.cursor), keyOf);
  } while (pages.cursor !== undefined && pages.count < wantedPages());
  return pages;
}
