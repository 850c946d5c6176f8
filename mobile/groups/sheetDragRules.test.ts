import { expect, it } from "vitest";
import { dismissesSheet, draggedProgress } from "./sheetDragRules";

it.each([
  [30, 0, false],
  [50, 0, true],
  [20, 1000, true],
  [10, 2000, false],
])("a drag of %i points at %i points a second dismisses: %s", (distance, velocity, expected) => {
  expect(dismissesSheet(distance, velocity)).toBe(expected);
});

it("follows the finger down and never up", () => {
  expect(draggedProgress(1, 200, 800)).toBe(0.75);
  expect(draggedProgress(0.9, -50, 800)).toBe(0.9);
  expect(draggedProgress(0.5, 800, 800)).toBe(0);
});
