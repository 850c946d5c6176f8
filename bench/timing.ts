import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";

/** How long one step takes against another: the ratio of their median times, in turns on the same load. */
export function timeRatio(
  rounds: number,
  step: (round: number) => unknown,
  reference: (round: number) => unknown,
): number {
  const times: { step: number; reference: number }[] = [];
  for (let round = 0; round < rounds; round += 1) {
    times.push({ step: timeOf(step, round), reference: timeOf(reference, round) });
  }
  // The first rounds let the engine settle.
  const settled = times.slice(Math.floor(rounds / 4));
  return median(settled.map((time) => time.step)) / median(settled.map((time) => time.reference));
}

/** The median time of one round, after some rounds that let the engine settle. */
export function medianMs(rounds: number, step: (round: number) => unknown): number {
  const times = Array.from({ length: rounds }, (_, round) => timeOf(step, round));
  return median(times.slice(Math.floor(rounds / 4)));
}

function timeOf(step: (round: number) => unknown, round: number): number {
  const start = performance.now();
  step(round);
  return performance.now() - start;
}

export function median(times: number[]): number {
  return times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN;
}

setFlagsFromString("--expose-gc");
const collect: () => void = runInNewContext("gc");

/** What is still held once everything unused is gone. */
export async function heldBytes(): Promise<number> {
  for (let round = 0; round < 3; round += 1) {
    // Weak references are kept until the running task ends.
    await new Promise((resolve) => setTimeout(resolve, 10));
    collect();
  }
  return process.memoryUsage().heapUsed;
}
