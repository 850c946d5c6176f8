import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { SoundRecorder } from "../../../platform/soundRecorderDoor";
import type { MediaSelection } from "../media/MediaSelection";
import { HoldToTalk, type HoldToTalkIo } from "./HoldToTalk";
import { advanceWaveform, silentWaveform } from "./recordingLevels";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A microphone that records what time passes, and a button that is on the screen. */
function phone(changes: Partial<HoldToTalkIo> = {}) {
  const sent: MediaSelection[] = [];
  const disposed: MediaSelection[] = [];
  const device = {
    open: 0,
    mayRecord: false,
    isActive: true,
    setActive: (_active: boolean) => {},
    fail: () => {},
  };
  const openSoundRecorder: HoldToTalkIo["openSoundRecorder"] = (onEnded) => {
    let startedAt: number | undefined;
    let hasEnded = false;
    const end = (failed: boolean) => {
      hasEnded = true;
      onEnded(failed);
    };
    device.open += 1;
    device.fail = () => end(true);
    const recorder: SoundRecorder = {
      allowRecording: async (allowed) => {
        device.mayRecord = allowed;
      },
      prepare: async () => undefined,
      record(longestMs) {
        startedAt = Date.now();
        setTimeout(() => end(false), longestMs);
      },
      getState: () => ({
        canRecord: !hasEnded,
        isRecording: startedAt !== undefined && !hasEnded,
        // As on phones, which forget it at the end.
        durationMillis: startedAt === undefined || hasEnded ? 0 : Date.now() - startedAt,
        metering: -30,
      }),
      pause: () => undefined,
      stop: async () => end(false),
      getSound: async () => ({ uri: "file:voice", contentType: "audio/mp4", byteLength: 9 }),
      release: () => {
        device.open -= 1;
      },
    };
    return recorder;
  };
  const hold = new HoldToTalk(
    {
      openSoundRecorder,
      requestNativeRecordingPermission: async () => undefined,
      disposeSelection: (selection) => disposed.push(selection),
      appState: {
        isActive: () => device.isActive,
        subscribe(listener) {
          device.setActive = (active) => {
            device.isActive = active;
            listener(active);
          };
          return () => undefined;
        },
      },
      recordingBoundary: () => undefined,
      mediaSendTiming: () => undefined,
      ...changes,
    },
    (selection) => sent.push(selection),
  );
  const hide = hold.show();
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  return { hold, hide, device, sent, disposed, pass, state: hold.getSnapshot };
}

it("records while it is held, and sends when it is let go", async () => {
  const { hold, device, sent, pass, state } = phone();
  hold.press(700);
  await pass(200);
  hold.release();
  await pass(500);
  expect(device.open).toBe(0);

  hold.press(700);
  await pass(250 + 2000);
  expect(state()).toMatchObject({ phase: "recording", durationMillis: 2000 });
  expect(state().levels.at(-1)).toBeCloseTo(0.56);
  expect(device.mayRecord).toBe(true);
  hold.move(636);
  expect(state().cancelling).toBe(true);
  hold.move(637);
  hold.release();
  await pass(0);
  expect(sent).toMatchObject([
    { fileName: "voice.m4a", contentType: "audio/mp4", owned: true, durationMs: 2000 },
  ]);
  expect(device).toMatchObject({ open: 0, mayRecord: false });
});

it("stops before the minute is over, and sends that only once the finger lifts", async () => {
  const { hold, sent, pass, state } = phone();
  hold.press(700);
  await pass(70_000);
  expect(state().phase).toBe("held");
  expect(sent).toEqual([]);
  hold.release();
  expect(sent[0]?.durationMs).toBeGreaterThan(59_600);
  expect(sent[0]?.durationMs).toBeLessThan(60_000);
});

it.each<[string, (on: ReturnType<typeof phone>) => void]>([
  ["the finger slid up", ({ hold }) => hold.move(600)],
  ["the system took the finger", ({ hold }) => hold.terminate()],
  ["the button left the screen", ({ hide }) => hide()],
  ["nothing may be sent any more", ({ hold }) => hold.setAllowed(false)],
  ["the app went to the background", ({ device }) => device.setActive(false)],
])("throws the recording away when %s", async (_, interrupt) => {
  const on = phone();
  on.hold.press(700);
  await on.pass(1000);
  interrupt(on);
  on.hold.release();
  await on.pass(100);
  expect(on.sent).toEqual([]);
  expect(on.disposed).toHaveLength(1);
  expect(on.device).toMatchObject({ open: 0, mayRecord: false });
  expect(on.state().phase).toBe("idle");
  expect(on.state().failure).toBeUndefined();
});

it.each<[string, (on: ReturnType<typeof phone>) => void]>([
  ["the chat is left", ({ hide }) => hide()],
  ["another page covers it", ({ hold }) => hold.setAllowed(false)],
  ["the phone is put away", ({ device }) => device.setActive(false)],
])("sends what was let go, also when %s at once", async (_, leave) => {
  const on = phone();
  on.hold.press(700);
  await on.pass(1000);
  on.hold.release();
  leave(on);
  await on.pass(100);
  expect([on.sent.length, on.disposed.length]).toEqual([1, 0]);
});

it("stays while the system asks for the microphone, and says why it may not be used", async () => {
  let refuse: (cause: Error) => void = () => undefined;
  const requestNativeRecordingPermission = () =>
    new Promise<void>((_, reject) => {
      refuse = reject;
    });
  const { hold, device, pass, state } = phone({ requestNativeRecordingPermission });
  hold.press(700);
  await pass(250);
  device.setActive(false);
  device.setActive(true);
  expect(state().phase).toBe("starting");
  const cause = new Error("refused");
  refuse(cause);
  await pass(0);
  expect(state()).toMatchObject({ phase: "idle", failure: { cause } });
  hold.press(700);
  expect(state().failure).toBeUndefined();
});

it("tells of a recording that broke off, and sends nothing of it", async () => {
  const { hold, device, sent, disposed, pass, state } = phone();
  hold.press(700);
  await pass(1000);
  device.fail();
  await pass(0);
  hold.release();
  expect(state().failure?.cause).toMatchObject({ message: "录音未能保存，请重新录制。" });
  expect([sent.length, disposed.length]).toEqual([0, 1]);
});

it("draws loudness between silence and full, and nothing new while it is silent", () => {
  const newest = (metering?: number) => advanceWaveform(silentWaveform, metering).at(-1);
  expect([-90, undefined, Number.NaN, -30, 0, 6].map(newest)).toEqual(
    [0.12, 0.12, 0.12, 0.56, 1, 1].map((level) => expect.closeTo(level)),
  );
  expect(advanceWaveform(silentWaveform, Number.NEGATIVE_INFINITY)).toBe(silentWaveform);
  expect(advanceWaveform(silentWaveform, -10)).toHaveLength(40);
});
