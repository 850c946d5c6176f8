/**
 * Asks for one connection recovery at a time, and not sooner than `suppressionMs` after the last one or
 * after the last sync began. A sync that completes meanwhile makes the recovery needless.
 */
export class ConnectionRecoveryScheduler {
  readonly #suppressionMs: number;
  readonly #now: () => number;
  #controller: AbortController | undefined;
  #releaseSignal: (() => void) | undefined;
  #lastSyncStartedAt = Number.NEGATIVE_INFINITY;
  #lastRecoveryRequestedAt = Number.NEGATIVE_INFINITY;
  #syncCompletion = 0;
  #connected = false;
  #syncing = false;
  #synced = false;
  #pending: Promise<void> | undefined;

  constructor(suppressionMs: number, now: () => number = Date.now) {
    if (!Number.isFinite(suppressionMs) || suppressionMs < 0) {
      throw new Error("suppressionMs must be nonnegative");
    }
    this.#suppressionMs = suppressionMs;
    this.#now = now;
  }

  begin(signal: AbortSignal): void {
    this.stop();
    this.#controller = new AbortController();
    this.#lastSyncStartedAt = Number.NEGATIVE_INFINITY;
    this.#lastRecoveryRequestedAt = Number.NEGATIVE_INFINITY;
    this.#syncCompletion = 0;
    this.onConnecting();
    const stop = () => this.stop();
    signal.addEventListener("abort", stop, { once: true });
    this.#releaseSignal = () => signal.removeEventListener("abort", stop);
    if (signal.aborted) this.stop();
  }

  stop(): void {
    this.#controller?.abort();
    this.#controller = undefined;
    this.#releaseSignal?.();
    this.#releaseSignal = undefined;
    this.#pending = undefined;
  }

  onConnecting(): void {
    this.#connected = false;
    this.#syncing = false;
    this.#synced = false;
  }

  onConnected(): void {
    this.#connected = true;
  }

  onSyncStarted(): void {
    this.#lastSyncStartedAt = this.#now();
    this.#syncing = this.#connected;
    this.#synced = false;
  }

  onSyncCompleted(): void {
    if (this.#connected && this.#syncing) {
      this.#synced = true;
      this.#syncCompletion += 1;
    }
    this.#syncing = false;
  }

  onSyncFailed(): void {
    this.#syncing = false;
    this.#synced = false;
  }

  get needsRecovery(): boolean {
    return this.#controller !== undefined && !(this.#connected && this.#synced);
  }

  request(recover: () => Promise<void>): Promise<void> {
    if (this.#pending) return this.#pending;
    const signal = this.#controller?.signal;
    if (!signal) return Promise.reject(new Error("当前恢复请求已失效，请重新登录。"));
    const run = this.#run(signal, this.#syncCompletion, recover);
    this.#pending = run;
    const forget = () => {
      if (this.#pending === run) this.#pending = undefined;
    };
    run.then(forget, forget);
    return run;
  }

  async #run(
    signal: AbortSignal,
    completedAtRequest: number,
    recover: () => Promise<void>,
  ): Promise<void> {
    for (;;) {
      this.#assertCurrent(signal);
      if (this.#connected && this.#synced && this.#syncCompletion > completedAtRequest) return;
      const latest = Math.max(this.#lastSyncStartedAt, this.#lastRecoveryRequestedAt);
      const wait = latest + this.#suppressionMs - this.#now();
      // Longer only after the device's clock was put back, maybe by days.
      if (wait <= 0 || wait > this.#suppressionMs) break;
      await pause(wait, signal);
    }
    this.#lastRecoveryRequestedAt = this.#now();
    await recover();
    this.#assertCurrent(signal);
  }

  #assertCurrent(signal: AbortSignal): void {
    if (signal.aborted || signal !== this.#controller?.signal) {
      throw new Error("会话已切换，已丢弃旧恢复请求。");
    }
  }
}

function pause(durationMs: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const cancel = () => {
      clearTimeout(timer);
      reject(new Error("恢复连接已取消。"));
    };
    const timer = setTimeout(() => {
      signal.removeEventListener("abort", cancel);
      resolve();
    }, durationMs);
    signal.addEventListener("abort", cancel, { once: true });
  });
}
