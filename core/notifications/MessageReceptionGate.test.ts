/*
 * Checks when receptions are live, how a message is claimed once, and how batches being decoded
 * hold claims back. Each test gets a fresh gate with room for three identities and a clock that
 * moves only when the test changes it, so overflow and expiry need only a few keys.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { MessageReceptionGate, messageReceptionKey } from "./MessageReceptionGate";

const DAY = 86_400_000;
let now = 0;
let gate: MessageReceptionGate;

function connect() {
  for (const type of ["connected", "sync-started", "sync-completed"] as const) {
    gate.observe({ type });
  }
}

beforeEach(() => {
  now = 1000;
  gate = new MessageReceptionGate(3, () => now);
});

// In the second row sync starts before the connection, so the gate isn't syncing when the
// completion comes. A failure or a disconnect after the start clears syncing too.
it.each([
  [["connected", "sync-started", "sync-completed"], true],
  [["sync-started", "connected", "sync-completed"], false],
  [["connected", "sync-started", "sync-failed", "sync-completed"], false],
  [["connected", "sync-started", "disconnected", "sync-completed"], false],
] as const)("after %j it is live: %j", (types, live) => {
  for (const type of types) gate.observe({ type });
  expect(gate.capture() !== undefined).toBe(live);
});

describe("claims", () => {
  it("admits each message once, and again after a day", () => {
    connect();
    const epoch = gate.capture();
    expect([gate.claim(epoch, "a"), gate.claim(epoch, "a")]).toEqual([true, false]);
    // The claim made at 1000 expires at 1000 + DAY: a millisecond earlier it still counts, at that
    // very time it is dropped.
    now += DAY - 1;
    expect(gate.hasSeen("a")).toBe(true);
    now += 1;
    expect(gate.claim(epoch, "a")).toBe(true);
  });

  it("refuses an epoch that a lost connection ended, and remembers its messages", () => {
    connect();
    const epoch = gate.capture();
    gate.observe({ type: "disconnected" });
    connect();
    // The refused claim still belongs to the current owner, so the gate records "a", and the next
    // claim fails under the live epoch as well.
    expect(gate.claim(epoch, "a")).toBe(false);
    expect(gate.claim(gate.capture(), "a")).toBe(false);
    expect(gate.claim(gate.capture(), "b")).toBe(true);
  });

  it("forgets the oldest message when it knows too many", () => {
    connect();
    const epoch = gate.capture();
    // Claiming "d" drops "a". Claiming "a" again then drops "b", so "d" is still known.
    for (const key of ["a", "b", "c", "d"]) gate.claim(epoch, key);
    expect(gate.claim(epoch, "a")).toBe(true);
    expect(gate.claim(epoch, "d")).toBe(false);
  });
});

describe("while a batch decodes", () => {
  it("holds its own messages back, until every batch that has them is done", () => {
    connect();
    // The repeated key is marked once for this batch. The second release must do nothing, or it
    // would take away the other batch's mark.
    const release = gate.suppressWhileDecoding(["a", "a"]);
    const releaseOther = gate.suppressWhileDecoding(["a"]);
    release();
    release();
    expect(gate.allows(gate.capture(), "a")).toBe(false);
    expect(gate.allows(gate.capture(), "b")).toBe(true);
    releaseOther();
    expect(gate.allows(gate.capture(), "a")).toBe(true);
  });

  it.each([[["a", undefined]], [["a", "b", "c", "d"]]])(
    "blocks everything when %j can't all be marked",
    (keys) => {
      connect();
      const release = gate.suppressWhileDecoding(keys);
      expect(gate.allows(gate.capture(), "z")).toBe(false);
      release();
      expect(gate.allows(gate.capture(), "z")).toBe(true);
    },
  );

  it("is not disturbed by a batch of an earlier session", () => {
    // After the reset this release belongs to an earlier owner, so it must not lower the new
    // batch's overflow count.
    const release = gate.suppressWhileDecoding([undefined]);
    gate.reset();
    connect();
    const current = gate.suppressWhileDecoding([undefined]);
    release();
    expect(gate.allows(gate.capture(), "a")).toBe(false);
    current();
    expect(gate.allows(gate.capture(), "a")).toBe(true);
  });
});

it("names a message by its chat", () => {
  expect(messageReceptionKey({ kind: "group", id: "g" }, "m")).toBe('["group","g","m"]');
  expect(messageReceptionKey({ kind: "user", id: "" }, "m")).toBeUndefined();
});
