import { describe, expect, it, vi } from "vitest";
import { madeOnce } from "./madeOnce";
import { SerialQueue } from "./serialQueue";
import { SingleFlight } from "./singleFlight";
import { Subscribable } from "./subscribable";

const pause = () => new Promise<void>((resolve) => setTimeout(resolve));

describe("SerialQueue", () => {
  it("runs one task at a time, in order, and goes on after a failure", async () => {
    const queue = new SerialQueue();
    const log: string[] = [];
    const task = (name: string) => async () => {
      log.push(`${name}+`);
      await pause();
      log.push(`${name}-`);
      if (name === "a") throw new Error(name);
      return name;
    };
    const outcomes = Promise.allSettled([queue.run(task("a")), queue.run(task("b"))]);
    expect(queue.pending).toBe(2);
    await queue.idle();
    expect(log).toEqual(["a+", "a-", "b+", "b-"]);
    expect((await outcomes).map((outcome) => outcome.status)).toEqual(["rejected", "fulfilled"]);
    expect(queue.pending).toBe(0);
  });
});

describe("SingleFlight", () => {
  it("shares a running task and starts a new one after its end, also after a failure", async () => {
    const flight = new SingleFlight<string, string>();
    const task = vi.fn(async () => {
      await pause();
      throw new Error("x");
    });
    const first = flight.run("k", task);
    expect(flight.run("k", task)).toBe(first);
    await expect(first).rejects.toThrow();
    expect(flight.has("k")).toBe(false);
    await expect(flight.run("k", task)).rejects.toThrow();
    expect(task).toHaveBeenCalledTimes(2);
  });

  it("keeps a newer task when a forgotten one ends", async () => {
    const flight = new SingleFlight<string, number>();
    const old = flight.run("k", async () => 1);
    flight.forget("k");
    const current = flight.run(
      "k",
      () => new Promise((resolve) => setTimeout(() => resolve(2), 5)),
    );
    await old;
    expect(flight.has("k")).toBe(true);
    await current;
  });
});

describe("madeOnce", () => {
  it("makes it for all who ask, and anew after a failure only", async () => {
    const make = vi.fn(async () => "key").mockRejectedValueOnce(new Error("Locked"));
    const key = madeOnce(make);
    await Promise.all([1, 2].map(() => expect(key()).rejects.toThrow("Locked")));
    expect(await Promise.all([key(), key()])).toEqual(["key", "key"]);
    expect(await key()).toBe("key");
    expect(make).toHaveBeenCalledTimes(2);
  });
});

describe("Subscribable", () => {
  it("tells changes only, and nobody who has left meanwhile", () => {
    const store = new Subscribable(1);
    const seen: string[] = [];
    let leave: () => void = () => undefined;
    store.subscribe(() => {
      seen.push(`first ${store.getSnapshot()}`);
      leave();
    });
    leave = store.subscribe(() => seen.push("second"));
    store.publish(1);
    store.publish(2);
    expect(seen).toEqual(["first 2"]);
  });
});
