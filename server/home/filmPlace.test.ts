import { expect, test } from "vitest";
import { removePlace } from "./filmPlace";

const PLACE = "+52.3702+004.8952/";

function box(name: string, ...content: (Buffer | string)[]): Buffer {
  const body = Buffer.concat(content.map((part) => Buffer.from(part)));
  const header = Buffer.alloc(8);
  header.writeUInt32BE(header.length + body.length);
  header.write(name, 4, "latin1");
  return Buffer.concat([header, body]);
}

/** With the long form of its size. */
function largeBox(name: string, content: string): Buffer {
  const short = box(name, Buffer.alloc(8), content);
  short.writeBigUInt64BE(BigInt(short.length), 8);
  short.writeUInt32BE(1);
  return short;
}

test.each<[string, Buffer, isFound: boolean]>([
  ["as iPhones write it", box("moov", box("mvhd", "a"), box("meta", PLACE)), true],
  ["as Android writes it", box("moov", box("udta", box("\xa9xyz", PLACE))), true],
  ["beside a track", box("moov", box("trak", box("udta", box("loci", PLACE)), "\0\0\0\0")), true],
  ["in a large box", box("moov", largeBox("meta", PLACE), box("mvhd", "a")), true],
  ["in pictures that look like it", box("mdat", box("meta", PLACE)), false],
  [
    "in a box that ends too late",
    box("moov", box("udta", box("meta", PLACE).fill(255, 0, 4))),
    true,
  ],
  ["in a box without a size", box("moov", box("meta", PLACE).fill(0, 0, 4)), true],
])("the place is found %s", (_where, film, isFound) => {
  const whole = Buffer.concat([box("ftyp", "isom"), film, box("mdat", "pictures")]);
  const { length } = whole;
  expect(removePlace(whole)).toBe(isFound);
  expect([whole.length, whole.includes(PLACE), whole.includes("pictures")]).toEqual([
    length,
    !isFound,
    true,
  ]);
});

test("a file that is no film ends the search", () => {
  for (const bytes of [Buffer.alloc(100), Buffer.alloc(100, 1), Buffer.from("\0\0\0\x04moov")]) {
    expect(removePlace(bytes)).toBe(false);
  }
});
