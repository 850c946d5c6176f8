import type { Page, PageLoader } from "../ui/lists/ListPager";

/**
 * Reads a list from its beginning until it is as long as it was, as one page: a list that is read again then
 * does not shrink under the person who has scrolled through it.
 */
export async function readAsFar<Item, Cursor>(
  load: PageLoader<Item, Cursor>,
  length: number,
  isWanted: () => boolean,
): Promise<Page<Item, Cursor>> {
  const items: Item[] = [];
  let cursor: Cursor | undefined;
  do {
    const page = await load(cursor);
    items.push(...page.items);
    cursor = page.nextCursor;
  } while (cursor !== undefined && items.length < length && isWanted());
  return { items, nextCursor: cursor };
}
