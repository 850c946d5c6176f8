import { beforeEach, describe, expect, it, vi } from "vitest";
import { createStoreUpdateCheck, shouldOfferUpdate, type UpdateOutcome } from "./storeUpdateCheck";

const HOUR = 3_600_000;

function phone() {
  const store = { version: undefined as string | undefined, away: false, questions: 0 };
  const device = { inFront: true, stored: undefined as unknown };
  const told: Record<"automatic" | "manual", UpdateOutcome[]> = { automatic: [], manual: [] };
  const start = () => {
    const { check } = createStoreUpdateCheck(
      async () => {
        store.questions += 1;
        if (store.away) throw new Error("away");
        return store.version;
      },
      () => device.inFront,
      {
        read: async () => device.stored,
        save: async (offer) => {
          device.stored = offer;
        },
      },
    );
    return (mode: "automatic" | "manual") => check(mode, (outcome) => told[mode].push(outcome));
  };
  return { store, device, told, start };
}

describe("store update check", () => {
  beforeEach(() => {
    vi.useFakeTimers({ now: 1_000_000_000_000 });
    return () => vi.useRealTimers();
  });

  it("asks by itself once an hour and offers a version once a day", async () => {
    const { store, told, start } = phone();
    const check = start();
    store.version = "7";
    await check("automatic");
    await check("automatic");
    expect([store.questions, told.automatic]).toEqual([1, [{ version: "7" }]]);

    vi.advanceTimersByTime(HOUR);
    await check("automatic");
    const restarted = start();
    await restarted("automatic");
    expect([store.questions, told.automatic.length]).toEqual([3, 1]);

    vi.advanceTimersByTime(HOUR);
    store.version = "8";
    await restarted("automatic");
    vi.advanceTimersByTime(24 * HOUR);
    await restarted("automatic");
    expect(told.automatic).toEqual([{ version: "7" }, { version: "8" }, { version: "8" }]);
  });

  it("always answers a person, who joins a question that is being asked", async () => {
    const { store, told, start } = phone();
    const check = start();
    store.version = "7";
    await Promise.all([check("automatic"), check("manual")]);
    await check("manual");
    store.version = undefined;
    await check("manual");
    store.away = true;
    await check("manual");
    expect(store.questions).toBe(4);
    expect(told.manual).toEqual([{ version: "7" }, { version: "7" }, "current", "unavailable"]);
    expect(told.automatic).toEqual([]);
  });

  it("drops an answer that comes while the app is not in front", async () => {
    const { store, device, told, start } = phone();
    const check = start();
    store.version = "7";
    const checked = check("automatic");
    device.inFront = false;
    await checked;
    expect([told.automatic, device.stored]).toEqual([[], undefined]);
    device.inFront = true;
    await check("automatic");
    expect(told.automatic).toEqual([{ version: "7" }]);
  });

  it.each([
    [null, true],
    [{ version: "6", at: 5 }, true],
    [{ version: "7" }, true],
    [{ version: "7", at: 5 }, false],
    [{ version: "7", at: 11 }, true],
  ])("after the offer %j: %s", (stored, offered) => {
    expect(shouldOfferUpdate("7", stored, 10)).toBe(offered);
  });
});
