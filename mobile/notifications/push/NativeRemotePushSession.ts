/*
 * Decides when the push registration of one account is begun, refreshed and given up. A sync with
 * a changed account stops the old owner first and hands the promise of that cleanup to the new
 * one, whose setup waits for it. Coming to the front opens a numbered period; setups and sign-out
 * retries are limited to one in each. RemotePushSetup does the steps of a registration, and its
 * failures return through #failed, which may retire it and raises an issue.
 */
import type {
  PushDeviceSessionPort,
  SessionRevocationCapture,
  SessionRevocationProof,
} from "../../../core/api/contract";
import { CoreError } from "../../../core/kernel/CoreError";
import type { PushDeviceSnapshot } from "../../../core/notifications/PushDeviceLifecycle";
import { jsonKey } from "../../../lib/jsonKey";
import {
  type NativeRemotePushCleanupResult,
  type NativeRemotePushCleanupScope,
  nativeRemotePushCleanupScope,
} from "./NativeRemotePushCleanupScope";
import {
  type NativeRemotePushProviderScope,
  nativeRemotePushProviderScope,
} from "./NativeRemotePushProviderScope";
import {
  type NativeRemotePushIssue,
  OldPushDeviceError,
  type PushAccount,
  RemotePushSetup,
  type RemotePushSetupOptions,
} from "./RemotePushSetup";
import type { NativeRemotePushProvider, PushPlatform } from "./remotePushProvider";
import type { NativeRemotePushSyncInput, RemotePushSession } from "./remotePushSession";

export interface NativeRemotePushSessionOptions {
  readonly provider: NativeRemotePushProvider;
  /** Of the app; a provider of another one is refused. */
  readonly platform: PushPlatform;
  readonly installationId: (appId: string) => Promise<string>;
  readonly createRequestId: () => string;
  readonly onIssue: (issue: NativeRemotePushIssue) => void;
  readonly onChange?: (snapshot: PushDeviceSnapshot) => void;
}

/** An account in one generation of its chat session. */
interface AccountMark {
  /**
   * Made of scope key and generation, so a new generation of the same account is a different mark.
   */
  readonly key: string;
  /**
   * Compared by identity: another api object is a change even when the key is equal.
   */
  readonly source: object;
}

interface Owner extends AccountMark {
  readonly account: PushAccount;
  /** What the next setup waits for. */
  pendingCleanup: Promise<unknown>;
  /**
   * Missing until the first attempt. A retired setup stays here until the next attempt replaces
   * it.
   */
  setup?: RemotePushSetup;
  /** No retry can mend the last failure. */
  isTerminal: boolean;
  /** One attempt in every period in front of the person. */
  attemptedIn?: number;
}

type Result = NativeRemotePushCleanupResult;

/**
 * Keeps this device registered at the home server for the account that is signed in, with the token of the build's
 * push service. What could not be revoked blocks the next registration until it is settled.
 */
export class NativeRemotePushSession implements RemotePushSession {
  readonly #options: NativeRemotePushSessionOptions;
  readonly #providerScope: NativeRemotePushProviderScope | undefined;
  readonly #cleanupScope: NativeRemotePushCleanupScope | undefined;
  readonly #setupOptions: RemotePushSetupOptions | undefined;
  /** Raised by every stop. */
  #epoch = 0;
  #isForeground = false;
  /** Raised whenever the app comes to the front. */
  #period = 0;
  /**
   * The latest cleanup, which the next owner waits for. It begins as confirmed, since nothing has
   * been registered yet.
   */
  #previousCleanup: Promise<Result> = Promise.resolve({ confirmed: true });
  #owner: Owner | undefined;
  /**
   * The account last synced with notifications off, kept so that repeating that input does not
   * stop again.
   */
  #disabled: AccountMark | undefined;
  #revocationRetriedIn: number | undefined;

  constructor(options: NativeRemotePushSessionOptions) {
    this.#options = options;
    const { provider } = options;
    // Leaves both scopes and the setup options undefined; #initialize then does nothing, and the
    // revocation methods answer false.
    if (provider.availability !== "configured") return;
    this.#providerScope = nativeRemotePushProviderScope(provider);
    this.#cleanupScope = nativeRemotePushCleanupScope(provider);
    this.#setupOptions = {
      ...options,
      provider,
      providerScope: this.#providerScope,
      cleanupScope: this.#cleanupScope,
      foreground: () => (this.#isForeground ? this.#period : undefined),
      // False as soon as the owner is gone, has a newer setup or has retired this one, so late
      // callbacks of an old setup are dropped.
      isCurrent: (setup) => this.#owner?.setup === setup && !setup.isRetired,
    };
  }

  sync(input: NativeRemotePushSyncInput | undefined): void {
    const mark = input && {
      key: jsonKey(input.scope.scopeKey, input.generation),
      source: input.api,
    };
    const owner = this.#owner;
    // An enabled input is compared with the owner, a disabled one with #disabled. Ann on and then
    // Ann off: #disabled is still undefined, so the call goes on to stop her registration.
    if (mark && isSame(input.enabled ? owner : this.#disabled, mark)) return;

    const cleanup = this.stop();
    // Without an owner, stop returns a new verdict but doesn't keep it, so it is stored here for
    // later calls.
    this.#previousCleanup = cleanup;
    if (!input || !mark) return;
    if (!input.enabled) {
      // Has to follow stop, which clears this field.
      this.#disabled = mark;
      // Only when this very account was on until now; otherwise the person has not just turned
      // anything off.
      if (isSame(owner, mark)) void this.#reportUnconfirmed(cleanup, mark);
      return;
    }
    const { provider, platform, onIssue } = this.#options;
    if (provider.availability !== "configured") return;
    const port = provider.platform === platform ? capturePort(input) : undefined;
    if (!port) {
      // No owner is set, so the same input is not taken for a repeat and a later sync tries again.
      onIssue("registration-unconfirmed");
      return;
    }
    const { scope, generation } = input;
    const account = { port, scope, generation };
    this.#owner = { ...mark, account, pendingCleanup: cleanup, isTerminal: false };
    // Does nothing in the background; setForeground calls it again when the app comes to the
    // front.
    this.#initialize(this.#owner);
  }

  /** The person has turned notifications off, and has not changed anything since. */
  async #reportUnconfirmed(cleanup: Promise<Result>, mark: AccountMark): Promise<void> {
    // Read after the stop of this sync, so only a later stop makes the numbers differ and silences
    // the report.
    const epoch = this.#epoch;
    const { confirmed } = await cleanup;
    if (!confirmed && this.#epoch === epoch && this.#disabled === mark) {
      this.#options.onIssue("cleanup-unconfirmed");
    }
  }

  setForeground(active: boolean): void {
    if (active === this.#isForeground) return;
    this.#isForeground = active;
    if (active) {
      // Raised before the calls below, which compare their last attempt with it.
      this.#period += 1;
      this.#retryLogout();
    }
    const owner = this.#owner;
    const setup = owner?.setup;
    setup?.lifecycle?.setForeground(active);
    if (!owner) return;
    if (!active) {
      // An unfinished setup would end its steps in the background and keep the lease, so it is
      // retired and a new one begins at the next return. A ready one stays.
      if (setup && !setup.isReady) this.#retire(owner, setup);
    } else if (setup?.isReady && !setup.isRetired) {
      this.#refreshToken(owner, setup);
    } else {
      this.#initialize(owner);
    }
  }

  /** As coming to the front, also when the app is there already. */
  foreground(): void {
    // While the app is in front already, the period is not raised, so a setup that failed in this
    // period is not tried again.
    if (!this.#isForeground) {
      this.setForeground(true);
      return;
    }
    this.#retryLogout();
    const owner = this.#owner;
    if (!owner) return;
    const { setup } = owner;
    if (!setup?.isReady || setup.isRetired) {
      this.#initialize(owner);
      return;
    }
    void setup.lifecycle?.reconcile();
    this.#refreshToken(owner, setup);
  }

  stop(): Promise<Result> {
    this.#epoch += 1;
    this.#disabled = undefined;
    const owner = this.#owner;
    // Cleared before retiring, so the old setup is no longer current and its callbacks have no
    // effect.
    this.#owner = undefined;
    // Judging again can only lower the result: a confirmed cleanup becomes unconfirmed while
    // something at the provider is open.
    if (!owner) return this.#previousCleanup.then((result) => this.#judge(result));
    // With no setup this owner registered nothing. It waits for the cleanup before it and then
    // goes by what the scopes still hold open.
    this.#previousCleanup = owner.setup
      ? owner.setup.retire()
      : owner.pendingCleanup.then(() => this.#judge({ confirmed: true }));
    return this.#previousCleanup;
  }

  captureSessionRevocationConsumer(): (proof: SessionRevocationProof) => boolean {
    // Looked up now and not when the proof comes, so this must be called before stop.
    const obligation = this.#owner?.setup?.obligation;
    return this.#cleanupScope?.captureRevocationConsumer(obligation) ?? (() => false);
  }

  armSessionRevocation(capture: SessionRevocationCapture): boolean {
    const obligation = this.#owner?.setup?.obligation;
    return this.#cleanupScope?.armSessionRevocation(capture, obligation) ?? false;
  }

  /** A sign-out that neither the device nor the server has confirmed: once in every period. */
  #retryLogout(): void {
    const scope = this.#cleanupScope;
    if (!scope?.sessionRevocationPending || this.#revocationRetriedIn === this.#period) return;
    this.#revocationRetriedIn = this.#period;
    void scope.retrySessionRevocation();
  }

  #initialize(owner: Owner): void {
    const options = this.#setupOptions;
    // If the attempt in period 3 fails, further calls in period 3 do nothing; after leaving and
    // returning, period 4 allows one more, unless the failure was terminal.
    const isDue = this.#isForeground && !owner.isTerminal && owner.attemptedIn !== this.#period;
    if (!options || !isDue) return;
    owner.attemptedIn = this.#period;
    const setup = new RemotePushSetup(options, owner.account, owner.pendingCleanup);
    owner.setup = setup;
    setup.start().catch((failure: unknown) => this.#failed(owner, setup, failure));
  }

  #refreshToken(owner: Owner, setup: RemotePushSetup): void {
    setup.refreshToken().catch((failure: unknown) => this.#failed(owner, setup, failure));
  }

  #failed(owner: Owner, setup: RemotePushSetup, failure: unknown): void {
    // A failure of a replaced or retired setup says nothing about the present registration.
    if (this.#owner !== owner || owner.setup !== setup || setup.isRetired) return;
    owner.isTerminal ||= endsSignIn(failure);
    // A ready setup outlives an ordinary failure, such as a token read that timed out; an
    // unfinished one is taken back.
    if (!setup.isReady || owner.isTerminal) this.#retire(owner, setup);
    const isOldDevice = failure instanceof OldPushDeviceError;
    this.#options.onIssue(isOldDevice ? "cleanup-unconfirmed" : "registration-unconfirmed");
  }

  #retire(owner: Owner, setup: RemotePushSetup): void {
    // The next setup of this owner waits for this, so the two never hold the provider together.
    owner.pendingCleanup = setup.retire();
  }

  /** Nothing is confirmed while anything at the provider is not. */
  #judge({ confirmed }: Result): Result {
    // A missing scope counts as clean, because without a configured provider there is nothing to
    // remove.
    const isClean =
      this.#providerScope?.subscriptionCleanupConfirmed !== false && !this.#cleanupScope?.pending;
    return { confirmed: confirmed && isClean };
  }
}

function isSame(one: AccountMark | undefined, other: AccountMark): boolean {
  // With no first mark the keys differ, so the answer is false.
  return one?.key === other.key && one.source === other.source;
}

function capturePort({ api }: NativeRemotePushSyncInput): PushDeviceSessionPort | undefined {
  try {
    return api.capturePushDeviceSession();
  } catch {
    // The sign-in has ended meanwhile.
    return undefined;
  }
}

function endsSignIn(failure: unknown): boolean {
  if (!(failure instanceof CoreError)) return false;
  const { code, status } = failure;
  // Status 401 or 403 ends the attempts for this owner; 503, for example, leaves the next period
  // free to try.
  const isRefused = code === "HTTP_ERROR" && (status === 401 || status === 403);
  return code === "AUTH_REQUIRED" || code === "STALE_SESSION" || isRefused;
}
