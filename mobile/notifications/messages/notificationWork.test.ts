import { expect, it } from "vitest";
import { FakeAppState } from "../notificationFixtures";
import { createNotificationWork } from "./notificationWork";

function phoneWith(handoff: unknown) {
  const open = new Set<string>();
  const activity = new FakeAppState();
  const begin = createNotificationWork(activity, () => ({
    beginVelmarNotificationWork: (identifier) => open.add(identifier),
    finishVelmarNotificationWork: (identifier) => open.delete(identifier),
    handoffVelmarNotificationWork(identifier, next) {
      if (handoff !== true) return handoff;
      open.delete(identifier);
      open.add(next);
      return true;
    },
  }));
  return { open, activity, begin };
}

it("keeps the app at work only out of sight, and until the notification has taken it over", () => {
  const { open, activity, begin } = phoneWith(true);
  const abort = new AbortController();
  expect(begin("owner", abort.signal)).toBeUndefined();
  activity.turn(false);

  const lost = begin("owner", abort.signal);
  lost?.finish(false);
  expect(open.size).toBe(0);

  const taken = begin("owner", abort.signal);
  taken?.bindIdentifier("relay");
  taken?.finish(true);
  const late = begin("owner", abort.signal);
  abort.abort();
  late?.finish(true);
  expect([...open]).toEqual(["relay"]);
});

it("keeps its name when the system does not hand it over", () => {
  const { activity, begin } = phoneWith("yes");
  activity.turn(false);
  const work = begin("owner", new AbortController().signal);
  const name = work?.identifier;
  work?.bindIdentifier("relay");
  expect(work?.identifier).toBe(name);
});
