import type { NotificationIdentity } from "../../../core/notifications/identity";
import { type DeliveryDesk, type DeliveryOutcome, deliverMessage } from "./deliverMessage";
import type { LiveReceipts } from "./LiveReceipts";
import type { NativeNotificationTarget } from "./notificationTarget";

export type OwnedTarget = NativeNotificationTarget & { readonly ownerId: string };

/** What the queue asks of the lifecycle that it works for. */
export interface DeliveryRules {
  readonly canNotify: () => boolean;
  readonly ownerId: () => string;
  /** The message's target when it can be told of now. */
  readonly candidate: (identity: NotificationIdentity) => OwnedTarget | undefined;
  readonly failed: (outcome: Extract<DeliveryOutcome, "failed" | "timed-out">) => void;
}

const MAX_DELIVERIES = 3;

/** Has the received messages delivered, the oldest first and a few at a time. */
export class DeliveryQueue {
  readonly #desk: DeliveryDesk;
  readonly #live: LiveReceipts;
  readonly #rules: DeliveryRules;
  /** Ends the deliveries under way. */
  #abort = new AbortController();
  /** The receipts have to be looked through again. */
  #pendingScan = false;
  #run: Promise<void> | undefined;
  #wake: (() => void) | undefined;

  constructor(desk: DeliveryDesk, live: LiveReceipts, rules: DeliveryRules) {
    this.#desk = desk;
    this.#live = live;
    this.#rules = rules;
  }

  /** The deliveries under way. */
  get run(): Promise<void> | undefined {
    return this.#run;
  }

  scan(): void {
    this.#pendingScan = this.#live.size > 0;
    this.resume();
  }

  /** Something has ended that others may have waited for. */
  readonly resume = (): void => {
    this.#wake?.();
    this.#start();
  };

  stop(): void {
    this.#pendingScan = false;
    this.#abort.abort();
    this.#abort = new AbortController();
    this.#wake?.();
  }

  #start(): void {
    if (this.#run || !this.#pendingScan || !this.#rules.canNotify() || !this.#hasRoom) return;
    this.#run = this.#drain(this.#abort.signal).finally(() => {
      this.#run = undefined;
      this.#start();
    });
  }

  get #hasRoom(): boolean {
    const { budget, ownerCleanup } = this.#desk;
    return budget.available > 0 && ownerCleanup.canReserve(this.#rules.ownerId());
  }

  async #drain(signal: AbortSignal): Promise<void> {
    const running = new Set<Promise<void>>();
    let waiting: NotificationIdentity[] = [];
    while (this.#rules.canNotify() && !signal.aborted) {
      if (this.#pendingScan) {
        this.#pendingScan = false;
        this.#live.prune(this.#desk.port.now());
        waiting = this.#live.identities();
      }
      while (running.size < MAX_DELIVERIES && this.#hasRoom) {
        const identity = waiting.shift();
        if (!identity) break;
        const delivery = this.#deliver(identity, signal);
        if (!delivery) continue;
        const ended = delivery.finally(() => {
          running.delete(ended);
          this.#wake?.();
        });
        running.add(ended);
      }
      if (running.size === 0) {
        this.#pendingScan ||= waiting.length > 0;
        return;
      }
      await new Promise<void>((resolve) => {
        this.#wake = resolve;
      });
      this.#wake = undefined;
    }
  }

  /** None when the message can't be told of, or somebody else does it. */
  #deliver(identity: NotificationIdentity, signal: AbortSignal): Promise<void> | undefined {
    const target = this.#live.has(identity) ? this.#rules.candidate(identity) : undefined;
    const claim = target && this.#desk.dedup.begin(target);
    if (!claim) return undefined;
    return deliverMessage({ desk: this.#desk, target, claim, signal }).then((outcome) => {
      if (outcome === "no-room") this.#pendingScan = true;
      else if (outcome !== "ended") this.#rules.failed(outcome);
    });
  }
}
