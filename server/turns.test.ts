/*
 * Checks in which order Turns lets its callers go ahead and how FairQueue shares out its places.
 * Most Turns tests go through a helper that keeps the thread busy once its turn has come, so the
 * time a name uses matters as well as how often it asks. Names are logged as soon as a turn
 * begins, which makes the log the order of service.
 */
import { expect, test } from "vitest";
import { FairQueue } from "./FairQueue";
import { Turns } from "./Turns";

test("whoever asks for much lets others go first", async () => {
  const turns = new Turns();
  const log: string[] = [];
  const ask = (who: string) => turns.next(who).then(() => void log.push(who));
  // All 52 requests are made before any callback can run, Eve's 50 first.
  await Promise.all([...Array.from({ length: 50 }, () => ask("Eve")), ask("Ann"), ask("Ben")]);
  expect(log.slice(0, 4)).toEqual(["Eve", "Ann", "Ben", "Eve"]);
  expect(log).toHaveLength(52);
});

/** Takes a turn that long. */
async function work(turns: Turns, who: string, milliseconds: number, log: string[] = []) {
  await turns.next(who);
  log.push(who);
  // Spins instead of awaiting a timer, which would leave the thread free and hold up nobody.
  const end = performance.now() + milliseconds;
  while (performance.now() < end);
}

test("many new connections come in after a long turn: Node takes one at a time", async () => {
  const turns = new Turns();
  let times = 0;
  let isOver = false;
  // Runs once per round of the event loop, and not while a turn spins, so the rounds counted lie
  // between turns.
  const look = () => {
    times += 1;
    if (!isOver) setImmediate(look);
  };
  look();
  await Promise.all([30, 30, 30].map((ms) => work(turns, "Eve", ms)));
  isOver = true;
  expect(times).toBeGreaterThan(50);
});

test("those who have held up the others for long let a newcomer go first", async () => {
  const turns = new Turns();
  const log: string[] = [];
  const all = ["Eve", "Eva", "Evi", "Evy"].flatMap((who) =>
    [60, 60, 60].map((ms) => work(turns, who, ms, log)),
  );
  while (log.length < 8) await new Promise((resolve) => setImmediate(resolve));
  const earlier = log.length;
  await work(turns, "Ann", 0, log);
  // Ann's own entry counts too, so at most two others may come before her.
  expect(log.length - earlier).toBeLessThan(4);
  await Promise.all(all);
});

test.each([
  { used: 20, limit: 1000 },
  { used: 300, limit: 4000 },
])("whoever used the server for $used ms does not wait until all newcomers did", async (row) => {
  const turns = new Turns();
  let isServed = false;
  let number = 0;
  const flood = async (): Promise<void> => {
    while (!isServed) {
      number += 1;
      // A fresh name each time makes every turn of the flood a newcomer's.
      await work(turns, `Eve ${number}`, 20);
    }
  };
  const all = Array.from({ length: 5 }, flood);
  await work(turns, "Ann", row.used);
  const began = performance.now();
  await work(turns, "Ann", 0);
  // Ends the five loops, without which the last await would never finish.
  isServed = true;
  expect(performance.now() - began).toBeLessThan(row.limit);
  await Promise.all(all);
});

test("nobody's tasks take all the room, and a failed one makes room too", async () => {
  const queue = new FairQueue({ width: 2, each: 1 });
  const running: string[] = [];
  const log: string[] = [];
  const run = (who: string) =>
    queue.run(who, async () => {
      running.push(who);
      log.push([...running].sort().join());
      await new Promise((resolve) => setTimeout(resolve, 5));
      // Comes before the throw, so that a failed task leaves the list too.
      running.splice(running.indexOf(who), 1);
      if (who === "Eve") throw new Error("broken");
    });
  const all = [run("Eve"), run("Eve"), run("Eve"), run("Ann"), run("Ben"), run("Cleo")];
  const outcomes = await Promise.allSettled(all);
  const succeeded = outcomes.map(({ status }) => status === "fulfilled");
  expect(succeeded).toEqual([false, false, false, true, true, true]);
  expect(log.slice(0, 2)).toEqual(["Eve", "Ann,Eve"]);
  expect(log.filter((names) => names === "Eve,Eve")).toEqual([]);
  // Ben came after three of Eve's, and did not wait for them.
  expect(log.findIndex((names) => names.includes("Ben"))).toBeLessThan(4);
});
