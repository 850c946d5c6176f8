import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ConnectionRecoveryScheduler } from "./ConnectionRecoveryScheduler";

let scheduler: ConnectionRecoveryScheduler;
let session: AbortController;
const recover = vi.fn(async () => {});

beforeEach(() => {
  vi.useFakeTimers();
  recover.mockClear();
  session = new AbortController();
  scheduler = new ConnectionRecoveryScheduler(5250);
  scheduler.begin(session.signal);
});
afterEach(() => void vi.useRealTimers());

it("waits after a sync began, and asks once for all who want a recovery", async () => {
  scheduler.onConnected();
  scheduler.onSyncStarted();
  await vi.advanceTimersByTimeAsync(1000);
  const requests = [scheduler.request(recover), scheduler.request(recover)];
  await vi.advanceTimersByTimeAsync(4249);
  expect(recover).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await Promise.all(requests);
  expect(recover).toHaveBeenCalledTimes(1);
});

it("needs no recovery when a sync completes meanwhile", async () => {
  scheduler.onConnected();
  scheduler.onSyncStarted();
  const request = scheduler.request(recover);
  scheduler.onSyncCompleted();
  await vi.advanceTimersByTimeAsync(5250);
  await request;
  expect(recover).not.toHaveBeenCalled();
  expect(scheduler.needsRecovery).toBe(false);
});

it("waits for no clock that was put back", async () => {
  scheduler.onSyncStarted();
  vi.setSystemTime(Date.now() - 86_400_000);
  void scheduler.request(recover);
  await vi.advanceTimersByTimeAsync(0);
  expect(recover).toHaveBeenCalledTimes(1);
});

it("ends with the session", async () => {
  scheduler.onSyncStarted();
  const cancelled = expect(scheduler.request(recover)).rejects.toThrow("恢复连接已取消。");
  session.abort();
  await cancelled;
  await expect(scheduler.request(recover)).rejects.toThrow("当前恢复请求已失效，请重新登录。");
});
