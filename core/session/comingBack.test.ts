import { expect, it, vi } from "vitest";
import { Subscribable } from "../../lib/subscribable";
import { againWhenBack } from "./comingBack";
import type { SessionSnapshot } from "./state/SessionSnapshot";

const line = () => {
  const state = new Subscribable({ phase: "ready", generation: 1, recoveryRevision: 2 });
  const session = {
    get snapshot() {
      return state.getSnapshot() as SessionSnapshot;
    },
    subscribe: (listener: (snapshot: SessionSnapshot) => void) =>
      state.subscribe(() => listener(session.snapshot)),
  };
  return { state, session };
};

it.each([
  ["the line was back", { phase: "ready", generation: 1, recoveryRevision: 3 }, 2],
  ["another sign-in", { phase: "ready", generation: 2, recoveryRevision: 0 }, 1],
])("what failed before %s is done again only for who asked for it", async (_, now, times) => {
  const { state, session } = line();
  const task = vi.fn(async () => {
    state.publish(now);
    throw new Error("lost");
  });
  await expect(againWhenBack(session, undefined, task)).rejects.toThrow("lost");
  expect(task).toHaveBeenCalledTimes(times);
});
