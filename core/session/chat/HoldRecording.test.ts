/*
 * Drives a HoldRecording through presses, slides and releases under fake timers and checks the end
 * of the log that its callbacks write. The fake recorder needs 50 ms to start, on top of the 250
 * ms that a press must last, so the hold time decides in which phase the release falls.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { HoldRecording } from "./HoldRecording";

function createRecording() {
  const events: string[] = [];
  const recording = new HoldRecording<string>({
    changed: ({ phase }) => {
      if (events.at(-1) !== phase) events.push(phase);
    },
    start: async (signal) => {
      // An abort does not cut this wait short: let go at 270 ms, the start fails at 300 ms.
      await new Promise((resolve) => setTimeout(resolve, 50));
      if (signal.aborted) throw new Error("aborted");
    },
    stop: async () => "voice",
    send: (voice) => events.push(`sent ${voice}`),
    dispose: (voice) => events.push(`disposed ${voice}`),
    error: (failure) => events.push(`error ${(failure as Error).message}`),
  });
  return { recording, events };
}

describe("holding the voice button", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it.each([
    { name: "let go at once", heldMs: 200, slide: 0, ends: ["pressing", "idle"] },
    {
      name: "let go while starting",
      heldMs: 270,
      slide: 0,
      ends: ["pressing", "starting", "idle"],
    },
    { name: "slid up a little", heldMs: 400, slide: 63, ends: ["stopping", "sent voice", "idle"] },
    { name: "slid up", heldMs: 400, slide: 64, ends: ["stopping", "disposed voice", "idle"] },
  ])("$name", async ({ heldMs, slide, ends }) => {
    const { recording, events } = createRecording();
    recording.press(500);
    // This second press must change nothing. Had it moved the start to 0, sliding to 436 would no
    // longer count as 64 upwards.
    recording.press(0);
    await vi.advanceTimersByTimeAsync(heldMs);
    recording.move(500 - slide);
    recording.release();
    await vi.advanceTimersByTimeAsync(1000);
    expect(events.slice(-ends.length)).toEqual(ends);
  });

  it.each([
    { name: "waits for the release", failed: false, ends: ["held", "sent voice", "idle"] },
    {
      name: "is thrown away when it was not saved",
      failed: true,
      ends: ["error 录音未能保存，请重新录制。", "stopping", "disposed voice", "idle"],
    },
  ])("a recording that ends by itself $name", async ({ failed, ends }) => {
    const { recording, events } = createRecording();
    recording.press(500);
    await vi.advanceTimersByTimeAsync(400);
    recording.completed(failed);
    // Lets the pending stop settle, so that the release finds the recording already held or thrown
    // away.
    await vi.advanceTimersByTimeAsync(0);
    recording.release();
    expect(events.slice(-ends.length)).toEqual(ends);
  });
});
