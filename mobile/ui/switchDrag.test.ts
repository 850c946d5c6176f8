import { expect, it } from "vitest";
import { switchAfterDrag } from "./switchDrag";

it.each([
  ["a short slow drag", 0, 0.4 * 24, 100, false],
  ["a slow drag past the middle", 0, 0.6 * 24, 100, true],
  ["exactly half way", 0, 12, 0, false],
  ["a short fling to the right", 0, 3, 401, true],
  ["a fling back past the middle", 0, 20, -401, false],
  ["a slow drag back from on", 1, -0.6 * 24, -100, false],
])("ends a drag: %s", (_, origin, translation, velocity, on) => {
  expect(switchAfterDrag(origin, translation, velocity)).toBe(on);
});
