/**
 * Leaves each item where it was first seen, new ones at the end: where a tap chooses, it must not hit another one
 * because somebody has written meanwhile. `seen` has the keys so far.
 */
export function inKeptOrder<Item>(
  items: readonly Item[],
  seen: Set<string>,
  keyOf: (item: Item) => string,
): readonly Item[] {
  const byKey = new Map(items.map((item) => [keyOf(item), item]));
  for (const key of byKey.keys()) seen.add(key);
  return [...seen].flatMap((key) => byKey.get(key) ?? []);
}
