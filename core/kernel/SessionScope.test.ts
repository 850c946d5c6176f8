/*
 * Begins and ends sessions and checks that only the latest lease counts, for direct checks and for
 * guarded callbacks alike.
 */
import { describe, expect, it, vi } from "vitest";
import { createAccountScope } from "./accountScope";
import { SessionScope } from "./SessionScope";

const account = createAccountScope({
  serverOrigin: "https://chat.example",
  instanceId: "11111111-1111-1111-1111-111111111111",
  userId: "u",
});

describe("SessionScope", () => {
  it("retires the earlier lease for good", () => {
    const session = new SessionScope();
    const first = session.begin(account);
    const second = session.begin(account);
    // `begin` invalidates first, so even the first lease already has generation 1.
    expect([first.generation, second.generation]).toEqual([1, 2]);
    expect(first.signal.aborted).toBe(true);
    expect(session.isCurrent(first)).toBe(false);
    expect(session.isCurrent(second)).toBe(true);
    // The copy has the same generation, scope and signal, yet is refused: a lease is known by
    // identity, not by its fields.
    expect(() => session.assertCurrent({ ...second })).toThrowError(
      expect.objectContaining({ code: "STALE_SESSION" }),
    );
  });

  it("counts an end without a lease too", () => {
    const session = new SessionScope();
    session.invalidate();
    expect(session.generation).toBe(1);
  });

  it("forwards to a guarded callback only while the lease is current", () => {
    const session = new SessionScope();
    const callback = vi.fn();
    const guarded = session.guard(session.begin(account), callback);
    guarded("a", 1);
    session.invalidate();
    // The guard asks again on each call, so this one is dropped silently instead of throwing.
    guarded("b", 2);
    expect(callback.mock.calls).toEqual([["a", 1]]);
  });
});
