import { describe, expect, it } from "vitest";
import { text } from "../../../core/messages/messageFixtures";
import { monthGrid, monthStart, weekdayNames } from "../monthGrid";
import { firstMessageOnDay, loadedChatDays, stickyDateCoversNotice } from "./chatCalendar";

const at = (day: number, hour = 12) => new Date(2026, 2, day, hour).getTime();
const message = (clientMsgId: string, sentAtMs: number, sequence?: number) =>
  text({ clientMsgId, sentAtMs, ...(sequence !== undefined && { sequence }) });

it("finds the first message of a day by its sequence, sorted or not", () => {
  const messages = [
    message("a", at(1)),
    message("b", at(2, 8), 7),
    message("c", at(2, 9), 5),
    message("d", at(2, 10)),
    message("e", at(3), 1),
  ];
  for (const sorted of [true, false]) {
    const list = sorted ? messages : [...messages].reverse();
    expect(firstMessageOnDay(list, at(2, 0), sorted)?.clientMsgId).toBe("c");
    expect(firstMessageOnDay(list, at(4, 0), sorted)).toBeUndefined();
  }
  const unordered = [message("x", at(2)), message("y", at(2))];
  expect(firstMessageOnDay(unordered, at(2, 0), true)?.clientMsgId).toBe("x");
});

it("finds the first message of a day that was written after a clock was put back", () => {
  const list = [
    { ...message("a", at(3)), arrivedAtMs: at(2) },
    { ...message("b", at(3)), arrivedAtMs: at(2, 13) },
    message("c", at(3, 13)),
  ];
  expect(firstMessageOnDay(list, at(2, 0), true)?.clientMsgId).toBe("a");
  expect(firstMessageOnDay(list, at(3, 0), true)?.clientMsgId).toBe("c");
  expect(loadedChatDays(list).activeDays).toEqual(new Set([at(2, 0), at(3, 0)]));
});

it("knows the loaded days from messages and from day rows", () => {
  const rows = [at(2, 0), at(2), at(2, 15), at(5, 0), at(5)].map((sentAtMs) => ({ sentAtMs }));
  const expected = { activeDays: new Set([at(2, 0), at(5, 0)]), minLoadedDay: at(2, 0) };
  expect(loadedChatDays(rows)).toEqual(expected);
  expect(loadedChatDays(rows, [0, 3])).toEqual(expected);
  expect(loadedChatDays([]).minLoadedDay).toBeUndefined();
});

describe("a notice under the date at the top", () => {
  const date = { y: 56, height: 30 };
  // Each row is 40 high.
  const layout = (index: number) => ({ y: index * 40, height: 40 });
  const notices = [2, 10, 11, 30];

  it("is found wherever the list stands", () => {
    for (let offset = -100; offset < 1400; offset += 7) {
      const covered = notices.some(
        (index) => index * 40 - offset < 86 && index * 40 + 40 - offset > 56,
      );
      expect(stickyDateCoversNotice(date, offset, notices, layout)).toBe(covered);
      const partly = (index: number) => (index === 10 ? undefined : layout(index));
      const coveredPartly = notices
        .filter((index) => index !== 10)
        .some((index) => index * 40 - offset < 86 && index * 40 + 40 - offset > 56);
      expect(stickyDateCoversNotice(date, offset, notices, partly)).toBe(coveredPartly);
    }
    expect(stickyDateCoversNotice(date, 0, [], layout)).toBe(false);
  });
});

it("lays a month out in weeks from Monday on", () => {
  const weeks = monthGrid(monthStart(at(15)));
  const days = weeks.map((week) => week.map((day) => day && new Date(day).getDate()));
  // 1 March 2026 is a Sunday.
  expect(days[0]).toEqual([...Array(6).fill(undefined), 1]);
  expect(days).toHaveLength(6);
  expect(days[5]).toEqual([30, 31, undefined, undefined, undefined, undefined, undefined]);
  expect(monthStart(at(31), 1)).toBe(new Date(2026, 3, 1).getTime());
  expect(weekdayNames("en").map(({ name }) => name)).toEqual(["M", "T", "W", "T", "F", "S", "S"]);
});
