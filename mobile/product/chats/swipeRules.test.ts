import { expect, it } from "vitest";
import { draggedOffset, opensOnRelease } from "./swipeRules";

it.each([
  ["a closed row pulled to the right", 0, 50, 0],
  ["a closed row pulled to the left", 0, -80, -80],
  ["an open row pulled further", -216, -50, -225],
  ["an open row pulled very far", -216, -900, -244],
  ["an open row pushed home and beyond", -216, 300, 0],
])("moves %s", (_, start, translation, offset) => {
  expect(draggedOffset(start, translation)).toBe(offset);
});

it.each([
  ["slowly at 80", -80, -80, -100, true],
  ["slowly at 70", -70, -70, -100, false],
  ["after a short fling to the left", -20, -20, -500, true],
  ["after a fling to the right from wide open", -190, 26, 500, false],
  ["after a twitch to the right", -210, 6, 500, true],
])("lets go %s", (_, offset, translation, velocity, opens) => {
  expect(opensOnRelease(offset, translation, velocity)).toBe(opens);
});
