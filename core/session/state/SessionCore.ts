import { SerialQueue } from "../../../lib/serialQueue";
import { type ClientMetric, ClientMetricSchema } from "../../api/ClientMetrics";
import type { AccountScope } from "../../kernel/accountScope";
import { CoreError } from "../../kernel/CoreError";
import { withDeadline } from "../../kernel/deadline";
import { type SessionLease, SessionScope } from "../../kernel/SessionScope";
import { ConnectionState } from "./ConnectionState";
import { ConversationReadQueue } from "./ConversationReadQueue";
import type { ConnectionTiming } from "./connectionTiming";
import { GroupHistoryAccess } from "./GroupHistoryAccess";
import { HistoryBatchQueue } from "./HistoryBatchQueue";
import type { ImClient } from "./ImClient";
import type { SessionControllerOptions, SessionSnapshot } from "./SessionSnapshot";

const DEFAULT_TIMEOUT_MS = 15000;

type SnapshotListener = (snapshot: SessionSnapshot) => void;

/** What the operations of a session share: its state, its snapshot, and the checks around every wait. */
export class SessionCore {
  readonly im: ImClient;
  readonly options: SessionControllerOptions;
  readonly timeoutMs: number;
  readonly cleanupTimeoutMs: number;

  readonly scope = new SessionScope();
  lease: SessionLease | undefined;
  ownOpenImUserId: string | undefined;
  connection = new ConnectionState();
  /** The messaging client may hold a session that has to be ended before the next login. */
  hasSdkSession = false;

  readonly connectQueue = new SerialQueue();
  readonly groupJoinQueue = new SerialQueue();
  readonly historyBatches = new HistoryBatchQueue();
  readonly conversationReads = new ConversationReadQueue();
  readonly groupHistory: GroupHistoryAccess;
  /** Signed-out accounts whose journals are still to be cleared, by scope key. */
  readonly textEditCleanupScopes = new Map<string, { readonly scope: AccountScope }>();
  readonly groupJoinCleanupScopes = new Map<string, { readonly scope: AccountScope }>();

  /** Raised when what was read before may no longer be merged. */
  readEpoch = 0;
  locatedRevision = 0;

  readonly #listeners = new Set<SnapshotListener>();
  #current: SessionSnapshot = Object.freeze({
    phase: "signed-out",
    generation: 0,
    conversations: [],
    messages: [],
    contactsRevision: 0,
    recoveryRevision: 0,
    groupsRevision: 0,
  });

  constructor(im: ImClient, options: SessionControllerOptions) {
    this.im = im;
    this.options = options;
    this.timeoutMs = positive(options.timeoutMs ?? DEFAULT_TIMEOUT_MS, "timeoutMs");
    this.cleanupTimeoutMs = positive(
      options.cleanupTimeoutMs ?? this.timeoutMs,
      "cleanupTimeoutMs",
    );
    this.groupHistory = new GroupHistoryAccess(options.readGroupHistoryWindow);
  }

  get current(): SessionSnapshot {
    return this.#current;
  }

  subscribe(listener: SnapshotListener): () => void {
    this.#listeners.add(listener);
    listener(this.#current);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  /** Without changes it tells subscribers to read the operations' receipts again. */
  publish(changes: Partial<SessionSnapshot> = {}): void {
    const previous = this.#current;
    const next: SessionSnapshot = Object.freeze({
      ...previous,
      ...changes,
      sdkInitialSyncTiming: this.connection.sdkInitialSyncTimer?.snapshot,
      sessionRecoveryTiming: this.connection.sessionRecoveryTimer?.snapshot,
    });
    this.#current = next;
    this.#recordTiming(
      "sdk-initial-sync",
      previous.sdkInitialSyncTiming,
      next.sdkInitialSyncTiming,
    );
    this.#recordTiming(
      "connection-recovery",
      previous.sessionRecoveryTiming,
      next.sessionRecoveryTiming,
    );
    for (const listener of [...this.#listeners]) {
      // A listener published again: everyone has seen a newer snapshot than this one.
      if (this.#current !== next) return;
      if (this.#listeners.has(listener)) listener(next);
    }
  }

  requireReady(): SessionLease {
    const { lease } = this;
    if (this.#current.phase !== "ready" || !lease) throw notReady();
    this.scope.assertCurrent(lease);
    return lease;
  }

  /** After a wait: the session is the same and still able to work. */
  assertReady(lease: SessionLease): void {
    this.scope.assertCurrent(lease);
    if (this.#current.phase !== "ready") throw notReady();
  }

  /** Waits for an operation of the messaging client, which is never told when the wait ends early. */
  async run<Result>(
    lease: SessionLease,
    operation: () => Result | PromiseLike<Result>,
  ): Promise<Result> {
    const result = await withDeadline(operation, {
      timeoutMs: this.timeoutMs,
      signal: lease.signal,
    });
    this.scope.assertCurrent(lease);
    return result;
  }

  /** Waits for work that goes on by itself when the wait ends early. */
  wait<Result>(lease: SessionLease, task: Promise<Result>): Promise<Result> {
    // Nobody may be left to hear of its failure.
    task.catch(() => {});
    return this.run(lease, () => task);
  }

  /** `assertCurrent` throws when nobody takes the result any more. */
  async runRead<Result>(
    lease: SessionLease,
    operation: (assertCurrent: () => void) => Result | PromiseLike<Result>,
  ): Promise<Result> {
    const epoch = this.readEpoch;
    const assertCurrent = () => this.assertReadEpoch(epoch);
    const result = await this.run(lease, () => operation(assertCurrent));
    assertCurrent();
    return result;
  }

  assertReadEpoch(epoch: number): void {
    if (this.readEpoch !== epoch) throw connectionChanged();
  }

  async measured<Result>(
    lease: SessionLease,
    kind: ClientMetric["kind"],
    operation: () => Promise<Result>,
  ): Promise<Result> {
    if (!this.connection.metrics) return operation();
    const startedAt = this.#readMetricClock();
    this.scope.assertCurrent(lease);
    const record = (outcome: ClientMetric["outcome"]) => {
      const endedAt = this.#readMetricClock();
      if (startedAt === undefined || endedAt === undefined || endedAt < startedAt) return;
      if (this.scope.isCurrent(lease)) {
        this.#recordMetric({ kind, outcome, durationMs: endedAt - startedAt });
      }
    };
    try {
      const result = await operation();
      record("confirmed");
      return result;
    } catch (failure) {
      record("failed");
      throw failure;
    }
  }

  #recordTiming(
    kind: ClientMetric["kind"],
    previous: ConnectionTiming | undefined,
    next: ConnectionTiming | undefined,
  ): void {
    if (next === previous || next?.status !== "completed") return;
    this.#recordMetric({ kind, outcome: "confirmed", durationMs: next.durationMs });
  }

  #recordMetric(sample: ClientMetric): void {
    if (!ClientMetricSchema.safeParse(sample).success) return;
    try {
      this.connection.metrics?.record(sample);
    } catch {
      // Measuring never changes the outcome of what is measured.
    }
  }

  #readMetricClock(): number | undefined {
    try {
      const reading = this.options.monotonicNow?.();
      return Number.isFinite(reading) ? reading : undefined;
    } catch {
      return undefined;
    }
  }
}

function positive(milliseconds: number, name: string): number {
  if (Number.isFinite(milliseconds) && milliseconds > 0) return milliseconds;
  throw new RangeError(`${name} must be positive`);
}

function notReady(): CoreError {
  return new CoreError("IM_NOT_READY", "连接和同步完成后才能执行此操作。");
}

export function connectionChanged(): CoreError {
  return new CoreError("IM_NOT_READY", "连接状态已变化，请在恢复完成后重新加载。");
}
