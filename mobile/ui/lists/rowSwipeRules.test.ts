import { expect, it } from "vitest";
import { draggedOffset, opensOnRelease } from "./rowSwipeRules";

const rules = { width: 84, openingShare: 0.38, maxStretch: 24 };

it.each([
  ["a slow drag past the threshold opens", 0, -40, 0, true],
  ["a slow drag before it closes", 0, -30, 0, false],
  ["a quick flick opens", 0, -20, -500, true],
  ["a touch is no flick", 0, -10, -2000, false],
  ["a flick back closes the open row", -84, 20, 500, false],
  ["a slow push back leaves it open", -84, 20, 100, true],
])("%s", (_, start, translation, velocity, opens) => {
  const offset = draggedOffset(rules, start, translation);
  expect(opensOnRelease(rules, offset, translation, velocity)).toBe(opens);
});

it("keeps the row between its place and a little beyond the actions", () => {
  expect(draggedOffset(rules, -84, 200)).toBe(0);
  expect(draggedOffset(rules, 0, -60)).toBe(-60);
  expect(draggedOffset(rules, 0, -184)).toBe(-102);
  expect(draggedOffset(rules, 0, -900)).toBe(-108);
});
