import { expect, it } from "vitest";
import { readAsFar } from "./readPages";

const numbers = Array.from({ length: 10 }, (_, at) => at);
const load = async (cursor: number | undefined = 0) => {
  const end = cursor + 3;
  return { items: numbers.slice(cursor, end), nextCursor: end < 10 ? end : undefined };
};

it.each([
  // [pages before, pages read, rows, next cursor]
  [0, 1, 3, 3],
  [1, 1, 3, 3],
  [3, 3, 9, 9],
  [9, 4, 10, undefined],
])("a list of %i pages is read as far as page %i", async (wanted, count, rows, cursor) => {
  const pages = await readAsFar(load, String, () => wanted);
  expect(pages).toEqual({ items: numbers.slice(0, rows), cursor, count });
});
