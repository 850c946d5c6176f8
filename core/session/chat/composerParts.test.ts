/*
 * Tests three independent helpers: the bars drawn for a voice message, putting an emoji into a
 * text, and deleting several chats in turn.
 */
import { describe, expect, it } from "vitest";
import { deleteConversationBatch } from "./deleteConversationBatch";
import { insertEmoji } from "./insertEmoji";
import { voiceWaveform } from "./voiceWaveform";

describe("voice waveform", () => {
  // There are 48 bars however few the samples are, and a lone sample belongs in the last one.
  const bars = (last: number) => [...Array<number>(47).fill(0), last];
  it.each([
    { samples: [], waveform: bars(0) },
    { samples: [0.01], waveform: bars(100) },
    { samples: [0.005], waveform: bars(50) },
    {
      samples: [Number.NaN, -7],
      waveform: Array.from({ length: 48 }, (_, bar) => (bar === 47 ? 100 : 0)),
    },
    { samples: Array<number>(96).fill(0.3), waveform: Array<number>(48).fill(100) },
  ])("of $samples.length samples", ({ samples, waveform }) => {
    expect(voiceWaveform(samples)).toEqual(waveform);
  });
});

describe("inserting an emoji", () => {
  it.each([
    { text: "ab", start: 1, end: 1, result: { text: "a😀b", caret: 3 } },
    { text: "ab", start: 0, end: 2, result: { text: "😀", caret: 2 } },
    { text: "ab", start: 9, end: 9, result: { text: "ab😀", caret: 4 } },
    { text: "ab", start: 1, end: 0, result: { text: "a😀b", caret: 3 } },
    { text: "x".repeat(19_999), start: 0, end: 0, result: undefined },
  ])("at $start to $end", ({ text, start, end, result }) => {
    // The caret counts UTF-16 units, of which this emoji takes two: inserted at 1 it leaves the
    // caret at 3. A text of 19,999 units has no room for both and gives undefined.
    expect(insertEmoji(text, "😀", start, end)).toEqual(result);
  });
});

describe("deleting several chats", () => {
  it("tries each once and goes on after a failure", async () => {
    const remove = async (id: string) => {
      if (id === "b") throw new Error("busy");
    };
    const result = await deleteConversationBatch(["a", "b", "a", "c"], {
      current: () => true,
      remove,
    });
    expect(result).toMatchObject({
      completed: ["a", "c"],
      failed: [{ id: "b" }],
      cancelled: false,
    });
  });

  it("stops when it is no longer wanted, and lists nothing that it did not see through", async () => {
    let wanted = true;
    const remove = async () => {
      wanted = false;
    };
    const result = await deleteConversationBatch(["a", "b"], { current: () => wanted, remove });
    // "a" was removed, but the wish ended during its removal, so it appears in neither list and
    // "b" is not tried.
    expect(result).toEqual({ completed: [], failed: [], cancelled: true });
  });
});
