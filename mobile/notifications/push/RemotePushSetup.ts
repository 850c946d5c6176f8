/*
 * Carries one registration of this device from its first step to its cleanup. start waits for the
 * cleanup before it, takes the provider's lease, settles an earlier revocation, creates the
 * lifecycle and subscribes; tokens then go from the provider through #takeToken to the lifecycle.
 * The account or the foreground can change during a wait, so the steps ask #isWanted again
 * afterwards. retire may come in the middle: it cuts waits short, lets the running start end and
 * gives the lease back last. A retired setup can't be used again.
 */
import type { PushDeviceSessionPort } from "../../../core/api/contract";
import { PushDeviceIdentitySchema } from "../../../core/api/pushRecords";
import type { AccountScope } from "../../../core/kernel/accountScope";
import { withDeadline } from "../../../core/kernel/deadline";
import {
  PushDeviceLifecycle,
  type PushDeviceSnapshot,
} from "../../../core/notifications/PushDeviceLifecycle";
import type {
  NativeRemotePushCleanupObligation,
  NativeRemotePushCleanupResult,
  NativeRemotePushCleanupScope,
} from "./NativeRemotePushCleanupScope";
import type {
  NativeRemotePushProviderLease,
  NativeRemotePushProviderScope,
} from "./NativeRemotePushProviderScope";
import {
  type ConfiguredPushProvider,
  parseNativeRemotePushToken,
  type RemovableSubscription,
} from "./remotePushProvider";

/**
 * The limit for one step, not for the whole start: waiting for the lease, the installation id and
 * the token read each get 5000 ms.
 */
const STEP_MS = 5000;

export type NativeRemotePushIssue = "registration-unconfirmed" | "cleanup-unconfirmed";

/** An earlier registration of this device may still be there. */
export class OldPushDeviceError extends Error {}

export interface RemotePushSetupOptions {
  readonly provider: ConfiguredPushProvider;
  readonly providerScope: NativeRemotePushProviderScope;
  readonly cleanupScope: NativeRemotePushCleanupScope;
  readonly installationId: (appId: string) => Promise<string>;
  readonly createRequestId: () => string;
  readonly onIssue: (issue: NativeRemotePushIssue) => void;
  readonly onChange?: ((snapshot: PushDeviceSnapshot) => void) | undefined;
  /** The period in front of the person that the app is in now; undefined in the background. */
  readonly foreground: () => number | undefined;
  readonly isCurrent: (setup: RemotePushSetup) => boolean;
}

/** The account that is registered. */
export interface PushAccount {
  readonly port: PushDeviceSessionPort;
  readonly scope: AccountScope;
  readonly generation: number;
}

/** One registration of this device, with all that has to be taken back in the end. */
export class RemotePushSetup {
  readonly #options: RemotePushSetupOptions;
  readonly #account: PushAccount;
  readonly #abort = new AbortController();
  readonly #before: Promise<unknown>;
  /**
   * The running start. #retire waits for it, so that start can't take or subscribe to anything
   * after the cleanup.
   */
  #work: Promise<void> = Promise.resolve();
  #isReady = false;
  #isRetired = false;
  #lease: NativeRemotePushProviderLease | undefined;
  #obligation: NativeRemotePushCleanupObligation | undefined;
  #lifecycle: PushDeviceLifecycle | undefined;
  /**
   * Kept when a removal fails, so that #retire can try a second time.
   */
  #subscription: RemovableSubscription | undefined;
  #cleanup: Promise<NativeRemotePushCleanupResult> | undefined;

  /**
   * Counts accepted tokens, so that a read can tell whether the provider told one in the meantime.
   */
  #tokenCount = 0;
  /**
   * Holds a token told between subscribing and being ready; a later one replaces it.
   */
  #pendingToken: string | undefined;
  /** The period in which the provider last told of a token by itself. */
  #toldIn: number | undefined;
  #reading: { readonly period: number; readonly work: Promise<void> } | undefined;
  /**
   * At most one follow-up waits behind a read of an earlier period, however many callers ask.
   */
  #nextReading: Promise<void> | undefined;

  /** Begins once everything before it has been cleaned up. */
  constructor(options: RemotePushSetupOptions, account: PushAccount, before: Promise<unknown>) {
    this.#options = options;
    this.#account = account;
    this.#before = before;
  }

  get isReady(): boolean {
    return this.#isReady;
  }

  get isRetired(): boolean {
    return this.#isRetired;
  }

  get obligation(): NativeRemotePushCleanupObligation | undefined {
    return this.#obligation;
  }

  get lifecycle(): PushDeviceLifecycle | undefined {
    return this.#lifecycle;
  }

  /** Resolves early when the setup is given up or the app leaves the front. */
  start(): Promise<void> {
    this.#work = this.#start();
    return this.#work;
  }

  async #start(): Promise<void> {
    await this.#before;
    // Returning or failing from here on keeps a lease already taken; only #retire gives it back.
    if (!this.#isWanted || !(await this.#takeLease())) return;
    const { provider, cleanupScope, installationId } = this.#options;
    // While an earlier revocation is open, nothing new may be registered on this device.
    if (!(await cleanupScope.retry()).confirmed)
      throw new OldPushDeviceError("旧通知设备解绑尚未确认。");
    if (!this.#isWanted) return;
    const id = await this.#withDeadline(() => installationId(provider.appId));
    if (!this.#isWanted) return;

    // From here on #retire has something to revoke at the server, even if no token has been sent
    // yet.
    this.#lifecycle = this.#createLifecycle(id);
    this.#subscribe();
    // A retirement during subscribe would have found no subscription to remove, so it is removed
    // here.
    if (!this.#isWanted) {
      this.#removeSubscription();
      return;
    }
    this.#isReady = true;
    // If the provider told this token in the present period, the refresh below returns without a
    // read.
    if (this.#pendingToken !== undefined) void this.#lifecycle.setToken(this.#pendingToken);
    // A failure here rejects start although the setup is ready; the session then reports it and
    // keeps the registration, unless the sign-in has ended.
    await this.refreshToken();
  }

  get #isWanted(): boolean {
    return this.#options.isCurrent(this) && this.#options.foreground() !== undefined;
  }

  /** Waits for a user of the provider that is about to give it back. False when nobody wants it any more. */
  async #takeLease(): Promise<boolean> {
    const { providerScope } = this.#options;
    const other = providerScope.lease;
    if (other) {
      // Only a holder that is already leaving is waited for; one in active use makes the start
      // fail at once.
      if (!other.retired) throw new Error("原生通知提供者已由其他会话使用。");
      const leave = providerScope.waitForRetirement(other);
      if (!leave) throw new Error("原生通知提供者正在等待清理。");
      // While the waiting place is taken, acquire refuses everybody, this caller included. So
      // leave runs before acquire, and also after a timeout or an abort.
      await this.#withDeadline(() => other.done).finally(leave);
      if (!this.#isWanted) return false;
    }
    this.#lease = providerScope.acquire();
    if (!this.#lease) throw new Error("原生通知提供者清理尚未确认。");
    // Retries a removal that an earlier holder could not finish; its listener must be gone before
    // a new one is added.
    if (!providerScope.retryRemoval(this.#lease)) {
      throw new Error("原生通知订阅清理尚未确认。");
    }
    return true;
  }

  #createLifecycle(installationId: string): PushDeviceLifecycle {
    const { provider, createRequestId, foreground, isCurrent, onChange, onIssue } = this.#options;
    const { port, generation } = this.#account;
    const scope = { ...this.#account.scope };
    // Throws on an identity that doesn't fit the schema, which ends the start before anything is
    // subscribed.
    const identity = PushDeviceIdentitySchema.parse({
      installationId,
      appId: provider.appId,
      provider: provider.provider,
      environment: provider.environment,
    });
    const device = {
      api: port,
      scope,
      generation,
      platform: provider.platform,
      identity,
      createRequestId,
    };
    // Outlives this setup: each retry builds a new lifecycle for the same device and account and
    // stops it at once.
    this.#obligation = {
      retry: () => new PushDeviceLifecycle({ ...device, cleanupRequired: true }).stop(),
      session: { api: port, scope },
    };
    return new PushDeviceLifecycle({
      ...device,
      foreground: foreground() !== undefined,
      onChange: (snapshot) => {
        // Drops what the lifecycle tells after the retirement, including changes caused by its own
        // stop.
        if (!isCurrent(this)) return;
        onChange?.(snapshot);
        if (snapshot.phase === "registration-unconfirmed") onIssue("registration-unconfirmed");
      },
    });
  }

  #subscribe(): void {
    const { provider, providerScope, foreground, isCurrent, onIssue } = this.#options;
    const onToken = (raw: unknown) => {
      // Only an accepted token marks the period as told; after an unreadable one, the token may
      // still be read.
      if (isCurrent(this) && this.#takeToken(raw)) this.#toldIn = foreground();
    };
    const onInvalid = () => {
      if (isCurrent(this)) onIssue("registration-unconfirmed");
    };
    try {
      this.#subscription = provider.subscribe(onToken, onInvalid);
    } catch (failure) {
      // A listener that nobody can remove may be there.
      if (this.#lease) providerScope.orphan(this.#lease);
      throw failure;
    }
  }

  #takeToken(raw: unknown): boolean {
    const token = parseNativeRemotePushToken(raw, this.#options.provider)?.token;
    if (token === undefined) {
      this.#options.onIssue("registration-unconfirmed");
      return false;
    }
    this.#tokenCount += 1;
    if (this.#isReady) void this.#lifecycle?.setToken(token);
    else this.#pendingToken = token;
    return true;
  }

  /** Reads the token once in every period, unless the provider has told it. */
  async refreshToken(): Promise<void> {
    const period = this.#options.foreground();
    if (!this.#isWanted || period === undefined || this.#toldIn === period) return;
    const running = this.#reading;
    // Callers in the same period share one read and its outcome.
    if (running?.period === period) return running.work;
    if (running) {
      const refresh = () => {
        this.#nextReading = undefined;
        return this.refreshToken();
      };
      // The scope allows one read at a time. If a read from period 2 still runs in period 3, the
      // refresh waits until it ends, well or badly, and then goes by the period of that moment.
      this.#nextReading ??= running.work.then(refresh, refresh);
      return this.#nextReading;
    }
    const work = this.#readToken(period).finally(() => {
      // Runs before work settles, so the follow-up chained to work finds the place free.
      this.#reading = undefined;
    });
    this.#reading = { period, work };
    return work;
  }

  async #readToken(period: number): Promise<void> {
    const { provider, providerScope, foreground } = this.#options;
    const known = this.#tokenCount;
    const isSamePeriod = () => this.#isWanted && foreground() === period;
    const read = async (signal: AbortSignal) => {
      const slot = providerScope.acquireRead();
      if (!slot) throw new Error("原生通知令牌读取尚未结束。");
      try {
        // Awaited here so that the slot is held until the provider's own promise settles, even if
        // the deadline has passed by then.
        return await provider.readToken(signal);
      } finally {
        providerScope.releaseRead(slot);
      }
    };
    try {
      const raw = await this.#withDeadline(read);
      // A token told during the read is newer and wins: with known at 0 and the count now at 1,
      // the result is dropped. An empty result raises no issue.
      if (isSamePeriod() && this.#tokenCount === known && raw) this.#takeToken(raw);
    } catch (failure) {
      // After a retirement or in another period the failure concerns nobody; this also swallows
      // the abort from #retire.
      if (isSamePeriod()) throw failure;
    }
  }

  /** Gives the registration up: revokes it, stops listening and frees the provider, in this order. */
  retire(): Promise<NativeRemotePushCleanupResult> {
    // Later calls get the same promise. The first one has marked the setup as retired by the time
    // it returns.
    this.#cleanup ??= this.#retire();
    return this.#cleanup;
  }

  async #retire(): Promise<NativeRemotePushCleanupResult> {
    const { providerScope, cleanupScope } = this.#options;
    this.#isRetired = true;
    // Tells a successor that the lease will come back, so it waits instead of failing.
    if (this.#lease) providerScope.retire(this.#lease);
    const lifecycle = this.#lifecycle;
    // Without a lifecycle nothing was sent to the server, so only the cleanup before this one is
    // waited for.
    const revoked =
      lifecycle && this.#obligation
        ? cleanupScope.begin(this.#obligation, () => lifecycle.stop())
        : this.#before.then(() => ({ confirmed: true }));
    this.#abort.abort();
    // Removed at once, so that no more tokens come while start is ending. The second call below
    // catches a subscription made late or one whose removal failed.
    this.#removeSubscription();
    // Its failure has been reported.
    await this.#work.catch(() => undefined);
    this.#removeSubscription();
    const { confirmed } = await revoked;
    // Asks the shared scopes too, so what an earlier setup left behind also makes this result
    // unconfirmed.
    const isClean = providerScope.subscriptionCleanupConfirmed && !cleanupScope.pending;
    // Comes last, because it lets the next holder go on.
    if (this.#lease) providerScope.release(this.#lease);
    return { confirmed: confirmed && isClean };
  }

  #removeSubscription(): void {
    if (!this.#subscription || !this.#lease) return;
    const { providerScope } = this.#options;
    if (providerScope.remove(this.#lease, this.#subscription)) this.#subscription = undefined;
  }

  #withDeadline<Result>(step: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    // Ends a step at the retirement or after the limit, whichever comes first.
    return withDeadline(step, { signal: this.#abort.signal, timeoutMs: STEP_MS });
  }
}
