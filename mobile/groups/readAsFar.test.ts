import { expect, it } from "vitest";
import { readAsFar } from "./readAsFar";

const numbers = Array.from({ length: 10 }, (_, at) => at);
const load = async (cursor: number | undefined = 0) => {
  const end = cursor + 3;
  return { items: numbers.slice(cursor, end), nextCursor: end < 10 ? end : undefined };
};

it.each([
  // [length before, still wanted, rows read, next cursor]
  [0, true, 3, 3],
  [3, true, 3, 3],
  [7, true, 9, 9],
  [40, true, 10, undefined],
  [40, false, 3, 3],
])(
  "a list of %i rows, wanted: %s, is read as far as row %i",
  async (length, wanted, rows, next) => {
    expect(await readAsFar(load, length, () => wanted)).toEqual({
      items: numbers.slice(0, rows),
      nextCursor: next,
    });
  },
);
