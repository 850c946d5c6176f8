import { expect, test } from "vitest";
import { FairQueue } from "./FairQueue";
import { Turns } from "./Turns";

test("whoever asks for much lets others go first", async () => {
  const turns = new Turns();
  const log: string[] = [];
  const ask = (who: string) => turns.next(who).then(() => void log.push(who));
  await Promise.all([...Array.from({ length: 50 }, () => ask("Eve")), ask("Ann"), ask("Ben")]);
  expect(log.slice(0, 4)).toEqual(["Eve", "Ann", "Ben", "Eve"]);
  expect(log).toHaveLength(52);
});

test("those who have held up the others for long let a newcomer go first", async () => {
  const turns = new Turns();
  const log: string[] = [];
  const work = async (who: string, milliseconds: number) => {
    await turns.next(who);
    log.push(who);
    const end = performance.now() + milliseconds;
    while (performance.now() < end);
  };
  const all = ["Eve", "Eva", "Evi", "Evy"].flatMap((who) =>
    [60, 60, 60].map((ms) => work(who, ms)),
  );
  while (log.length < 8) await new Promise((resolve) => setImmediate(resolve));
  const earlier = log.length;
  await work("Ann", 0);
  expect(log.length - earlier).toBeLessThan(4);
  await Promise.all(all);
});

test("whoever used the server before does not wait until all newcomers did as well", async () => {
  const turns = new Turns();
  const work = async (who: string, milliseconds: number) => {
    await turns.next(who);
    const end = performance.now() + milliseconds;
    while (performance.now() < end);
  };
  let isServed = false;
  let number = 0;
  const flood = async (): Promise<void> => {
    while (!isServed) {
      number += 1;
      await work(`Eve ${number}`, 20);
    }
  };
  const all = Array.from({ length: 5 }, flood);
  await work("Ann", 300);
  const began = performance.now();
  await work("Ann", 0);
  isServed = true;
  expect(performance.now() - began).toBeLessThan(4000);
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
