import { expect, test } from "vitest";
import { parseJson } from "./json";

test.each([
  ["many values", JSON.stringify(Array(100_000).fill(0)), false],
  ["many values in short lists", JSON.stringify(Array(500).fill(Array(500).fill(0))), false],
  ["lists in one another", "[".repeat(100_000) + "]".repeat(100_000), false],
  ["what is no JSON", "[", false],
  ["a thousand ranges", JSON.stringify(Array(1000).fill({ id: "", from: 1, to: 2, num: 1 })), true],
  ["a long text", JSON.stringify({ text: "[0,0]".repeat(100_000) }), true],
])("reads %s only where a request may hold it", (_, text, isTaken) => {
  expect(parseJson(text)).toEqual(isTaken ? JSON.parse(text) : undefined);
});
