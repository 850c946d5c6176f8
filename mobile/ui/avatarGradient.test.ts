import { expect, it } from "vitest";
import { avatarGradient } from "./avatarGradient";

it.each([
  ["abc", "#80d0da"],
  ["A", "#82baf3"],
  ["", "#f29a6f"],
  // A character outside the basic plane counts once: 128512 % 7 = 6.
  ["😀", "#4daaba", 1],
])("colours %j from %s", (seed, color, end = 0) => {
  expect(avatarGradient(seed)[end]).toBe(color);
});
