import { afterEach, expect, it, vi } from "vitest";
import { localDayBounds, selectMessageTime, timeText } from "./messageTime";

afterEach(() => vi.unstubAllEnvs());

const at = (day: number, hour: number) => new Date(2026, 2, day, hour, 5).getTime();

it("shows the time of today and the date of any other day", () => {
  expect(timeText(0, "en", at(4, 12))).toBe("");
  expect(timeText(at(4, 9), "de", at(4, 12))).toBe("09:05");
  expect(timeText(at(3, 23), "de", at(4, 12))).toBe("3.3.");
  expect(timeText(at(5, 0), "de", at(4, 12))).toBe("5.3.");
});

it("writes a message's time anew after midnight and after a change of its time", () => {
  const message = { sentAtMs: at(4, 23) };
  const format = selectMessageTime("de");
  expect(format(undefined)).toBe("");
  expect(format(message, at(4, 23))).toBe("23:05");
  expect(format(message, at(5, 0))).toBe("4.3.");
  message.sentAtMs = at(5, 0);
  expect(format(message, at(5, 1))).toBe("00:05");
});

it.each([
  { month: 2, day: 4, hours: 24 },
  { month: 2, day: 29, hours: 23 },
  { month: 9, day: 25, hours: 25 },
])("bounds a local day of $hours hours by its midnights", ({ month, day, hours }) => {
  vi.stubEnv("TZ", "Europe/Berlin");
  const { start, end } = localDayBounds(new Date(2026, month, day, 12).getTime());
  expect(start).toBe(new Date(2026, month, day).getTime());
  expect((end - start) / 3_600_000).toBe(hours);
});
