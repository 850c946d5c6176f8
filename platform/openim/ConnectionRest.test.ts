import { beforeEach, expect, test } from "vitest";
import { ConnectionRest } from "./ConnectionRest";

const MINUTE = 60_000;
let now = 0;
let rest: ConnectionRest;

beforeEach(() => {
  now = 0;
  rest = new ConnectionRest(() => now);
  rest.setInBackground(true);
});

/** What a new connection does out of sight: it is looked at, and after some minutes it is lost or answers. */
function live(minutes: number, isLost: boolean): boolean {
  rest.decide();
  rest.heard();
  const didRest = rest.isOn;
  now += minutes * MINUTE;
  if (!isLost) rest.heard();
  rest.end(isLost);
  return didRest;
}

test("two that are lost in a row end it for an hour", () => {
  expect([live(1, true), live(1, true), live(58, true), live(1, true)]).toEqual([
    true,
    true,
    false,
    false,
  ]);
  now += MINUTE;
  expect(live(1, true)).toBe(true);
});

test("the hour does not last a day because the clock was put back", () => {
  live(1, true);
  live(1, true);
  expect(live(1, false)).toBe(false);
  now -= 24 * 60 * MINUTE;
  expect(live(1, false)).toBe(true);
});

test("those that a change of the network took along count for nothing", () => {
  for (let time = 0; time < 3; time += 1) {
    expect(live(1, true)).toBe(true);
    // The device tells of it a little later.
    now += 2000;
    rest.excuse();
  }
  live(1, true);
  now += MINUTE;
  rest.excuse();
  live(1, true);
  expect(live(1, true)).toBe(false);
});

test("one that has been quiet for long and answers shows that the network lets it", () => {
  expect([live(1, true), live(9, false), live(1, true), live(1, true)]).not.toContain(false);
});

test("one that answers soon shows nothing", () => {
  expect([live(1, true), live(2, false), live(1, true), live(1, true)]).toEqual([
    true,
    true,
    true,
    false,
  ]);
});

test("the hour ends when the app is opened, but one that is found dead then counts", () => {
  const open = () => {
    rest.setInBackground(false);
    rest.decide();
  };
  live(1, true);
  live(1, true);
  open();
  rest.setInBackground(true);
  rest.decide();
  expect(rest.isOn).toBe(true);
  open();
  rest.end(true);
  rest.setInBackground(true);
  expect(live(1, false)).toBe(false);
});
