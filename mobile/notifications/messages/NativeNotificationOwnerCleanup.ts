import { withDeadline } from "../../../core/kernel/deadline";
import { Listeners } from "../../../lib/subscribable";
import {
  CLEANUP_TIMEOUT_MS,
  type CleanupOperation,
  type CleanupPass,
  cleanupOperation,
  unconfirmed,
} from "./CleanupPass";
import type { SystemNotificationPort } from "./clearNotifications";
import { parseNativeNotificationTarget } from "./notificationTarget";

/** A port that removes a notification in one call and lists none. */
export interface DiscardPort {
  readonly discard: (identifier: string) => Promise<void>;
}

export type NativeNotificationCleanupPort = SystemNotificationPort | DiscardPort;

interface CleanupOwner {
  readonly ownerId: string;
  /** Everything that it has shown must go. */
  retired: boolean;
  /** Everything of it that the system listed is gone. */
  scanned: boolean;
  readonly tickets: Set<CleanupTicket>;
  scan: CleanupOperation | undefined;
}

/** The place of one notification that is being shown, or has to be removed. */
export interface CleanupTicket {
  readonly owner: CleanupOwner;
  /** Its delivery has not told yet what became of it. */
  pending: boolean;
  identifier: string | undefined;
  /** The calls that are still to be confirmed; a confirmed one is never repeated. */
  steps: readonly RemovalStep[];
  removal: CleanupOperation | undefined;
}

type RemovalStep = (identifier: string) => Promise<void>;

const MAX_OWNERS = 64;
const MAX_TICKETS = 256;

/**
 * Remembers which owner has shown which notifications, and removes those of retired owners. What the system does
 * not confirm is kept for the next `retry`.
 */
export class NativeNotificationOwnerCleanup {
  readonly #port: NativeNotificationCleanupPort;
  readonly #maximumOwners: number;
  readonly #maximumResults: number;
  readonly #timeoutMs: number;
  readonly #owners = new Map<string, CleanupOwner>();
  readonly #tickets = new Set<CleanupTicket>();
  readonly #listeners = new Listeners();
  #retryRun: Promise<void> | undefined;

  /** Tells when there may be room for deliveries that had to wait. */
  readonly subscribe = this.#listeners.subscribe;

  constructor(
    port: NativeNotificationCleanupPort,
    {
      maximumOwners = MAX_OWNERS,
      maximumResults = MAX_TICKETS,
      timeoutMs = CLEANUP_TIMEOUT_MS,
    } = {},
  ) {
    const isWithin = (value: number, most: number) =>
      Number.isInteger(value) && value >= 1 && value <= most;
    const isTime = timeoutMs > 0 && timeoutMs <= CLEANUP_TIMEOUT_MS;
    if (!isWithin(maximumOwners, MAX_OWNERS) || !isWithin(maximumResults, MAX_TICKETS) || !isTime) {
      throw new RangeError("Invalid native cleanup bounds");
    }
    this.#port = port;
    this.#maximumOwners = maximumOwners;
    this.#maximumResults = maximumResults;
    this.#timeoutMs = timeoutMs;
  }

  canReserve(ownerId: string): boolean {
    if (ownerId.length < 1 || ownerId.length > 256) return false;
    const owner = this.#owners.get(ownerId);
    const hasRoom = owner !== undefined || this.#owners.size < this.#maximumOwners;
    return !owner?.retired && hasRoom && this.#tickets.size < this.#maximumResults;
  }

  /** Before a notification is shown; `settle` ends what this begins. */
  reserve(ownerId: string): CleanupTicket | undefined {
    if (!this.canReserve(ownerId)) return undefined;
    return this.#ticket(this.#owner(ownerId), undefined);
  }

  /**
   * A delivery tells what it has shown, if anything. With `remove`, and when its owner was retired meanwhile, the
   * notification goes again, and this waits until the removal has ended.
   */
  async settle(ticket: CleanupTicket, identifier?: string, remove = false): Promise<void> {
    if (!this.#tickets.has(ticket) || !ticket.pending) return;
    ticket.pending = false;
    if (identifier !== undefined && !isIdentifier(identifier)) {
      this.#listeners.notify();
      throw unconfirmed();
    }
    if (identifier === undefined || (!remove && !ticket.owner.retired)) {
      this.#finish(ticket);
      return;
    }
    ticket.identifier = identifier;
    // A removal that failed stays with the ticket, and the next retry tells of it.
    await this.#remove(ticket).physical.catch(() => undefined);
  }

  retire(ownerId: string): void {
    if (!ownerId) return;
    const owner = this.#owner(ownerId);
    owner.retired = true;
    owner.scanned ||= !("presented" in this.#port);
    this.#prune(owner);
  }

  /** Removes everything that is still to go; rejects when the system has not confirmed all of it. */
  retry(): Promise<void> {
    if (this.#retryRun) return this.#retryRun;
    if (!this.#isUnconfirmed()) return Promise.resolve();
    const run = withDeadline((signal) => this.#removeAll(signal), { timeoutMs: this.#timeoutMs });
    const forget = () => {
      this.#retryRun = undefined;
    };
    this.#retryRun = run;
    run.then(forget, forget);
    return run;
  }

  async #removeAll(signal: AbortSignal): Promise<void> {
    const tried = new Set<CleanupOwner | CleanupTicket>();
    while (!signal.aborted) {
      const removal = this.#nextRemoval(tried);
      if (removal) await removal.physical.catch(() => undefined);
      else if (this.#isInFlight()) await this.#nextChange(signal);
      else if (this.#isUnconfirmed()) throw unconfirmed();
      else return;
    }
  }

  /** Each once, and none that the system still has to answer: it must not hold up the others. */
  #nextRemoval(tried: Set<CleanupOwner | CleanupTicket>): CleanupOperation | undefined {
    for (const owner of this.#owners.values()) {
      for (const ticket of owner.tickets) {
        const isDue = !ticket.pending && ticket.identifier !== undefined && !ticket.removal;
        if (!isDue || tried.has(ticket)) continue;
        tried.add(ticket);
        return this.#remove(ticket);
      }
      if (owner.retired && !owner.scanned && !owner.scan && !tried.has(owner)) {
        tried.add(owner);
        return this.#scan(owner);
      }
    }
    return undefined;
  }

  #isUnconfirmed(): boolean {
    return [...this.#owners.values()].some(
      ({ retired, tickets }) => retired || [...tickets].some(({ pending }) => !pending),
    );
  }

  /** Something is on its way that may still confirm what is missing. */
  #isInFlight(): boolean {
    return [...this.#owners.values()].some(
      ({ retired, tickets, scan }) =>
        scan !== undefined ||
        [...tickets].some(({ pending, removal }) => (pending ? retired : removal !== undefined)),
    );
  }

  #nextChange(signal: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const resume = () => {
        unsubscribe();
        signal.removeEventListener("abort", resume);
        resolve();
      };
      const unsubscribe = this.subscribe(resume);
      signal.addEventListener("abort", resume, { once: true });
    });
  }

  #remove(ticket: CleanupTicket): CleanupOperation {
    if (ticket.removal) return ticket.removal;
    const removal = cleanupOperation(
      this.#port,
      (pass) => this.#removeInPass(pass, ticket),
      this.#timeoutMs,
    );
    ticket.removal = removal;
    this.#atEnd(removal, () => {
      ticket.removal = undefined;
      this.#prune(ticket.owner);
    });
    return removal;
  }

  async #removeInPass(pass: CleanupPass, ticket: CleanupTicket): Promise<void> {
    const { identifier } = ticket;
    if (identifier === undefined || !this.#tickets.has(ticket)) return;
    for (const step of ticket.steps) {
      await pass.call(() => step(identifier));
      ticket.steps = ticket.steps.slice(1);
    }
    this.#finish(ticket);
  }

  /** Removes all that the system lists of an owner. */
  #scan(owner: CleanupOwner): CleanupOperation {
    const own = new Set<CleanupTicket>();
    const body = async (pass: CleanupPass) => {
      if ("presented" in this.#port) await this.#removeListed(pass, this.#port, owner, own);
      owner.scanned = true;
      for (const ticket of [...owner.tickets]) {
        if (!ticket.pending && ticket.identifier === undefined) this.#finish(ticket);
      }
    };
    const scan = cleanupOperation(this.#port, body, this.#timeoutMs);
    owner.scan = scan;
    this.#atEnd(scan, () => {
      owner.scan = undefined;
      for (const ticket of own) ticket.removal = undefined;
      this.#prune(owner);
    });
    return scan;
  }

  async #removeListed(
    pass: CleanupPass,
    port: SystemNotificationPort,
    owner: CleanupOwner,
    own: Set<CleanupTicket>,
  ): Promise<void> {
    const lists = await Promise.all([pass.call(port.presented), pass.call(port.scheduled)]);
    if (!lists.every(Array.isArray)) throw unconfirmed();
    const handled = new Set<string>();
    for (const { identifier, data } of lists.flat()) {
      pass.check();
      const target = parseNativeNotificationTarget(data);
      if (target?.ownerId !== owner.ownerId || handled.has(identifier)) continue;
      if (await pass.call(async () => port.isOpenElsewhere?.(target.scopeKey))) continue;
      handled.add(identifier);
      const known = [...owner.tickets].find((ticket) => ticket.identifier === identifier);
      const hasRoom = known !== undefined || this.#tickets.size < this.#maximumResults;
      if (!isIdentifier(identifier) || known?.removal || !hasRoom) throw unconfirmed();
      const ticket = known ?? this.#ticket(owner, identifier);
      // Whoever wants it removed meanwhile waits for this scan.
      ticket.removal = owner.scan;
      own.add(ticket);
      await this.#removeInPass(pass, ticket);
    }
  }

  #owner(ownerId: string): CleanupOwner {
    let owner = this.#owners.get(ownerId);
    if (!owner) {
      owner = { ownerId, retired: false, scanned: false, tickets: new Set(), scan: undefined };
      this.#owners.set(ownerId, owner);
    }
    return owner;
  }

  #ticket(owner: CleanupOwner, identifier: string | undefined): CleanupTicket {
    const port = this.#port;
    const steps = "presented" in port ? [port.cancel, port.dismiss] : [port.discard];
    const pending = identifier === undefined;
    const ticket = { owner, pending, identifier, steps, removal: undefined };
    owner.tickets.add(ticket);
    this.#tickets.add(ticket);
    return ticket;
  }

  #finish(ticket: CleanupTicket): void {
    if (!this.#tickets.delete(ticket)) return;
    ticket.owner.tickets.delete(ticket);
    this.#prune(ticket.owner);
    this.#listeners.notify();
  }

  #prune(owner: CleanupOwner): void {
    const isOver = owner.retired && owner.scanned && owner.tickets.size === 0 && !owner.scan;
    if (!isOver || this.#owners.get(owner.ownerId) !== owner) return;
    this.#owners.delete(owner.ownerId);
    this.#listeners.notify();
  }

  #atEnd({ physical }: CleanupOperation, then: () => void): void {
    const end = () => {
      then();
      this.#listeners.notify();
    };
    physical.then(end, end);
  }
}

function isIdentifier(identifier: unknown): identifier is string {
  return typeof identifier === "string" && identifier.length >= 1 && identifier.length <= 1024;
}

const cleanups = new WeakMap<object, NativeNotificationOwnerCleanup>();

/** The one cleanup of a port. */
export function nativeNotificationOwnerCleanup(
  port: NativeNotificationCleanupPort,
): NativeNotificationOwnerCleanup {
  let cleanup = cleanups.get(port);
  if (!cleanup) {
    cleanup = new NativeNotificationOwnerCleanup(port);
    cleanups.set(port, cleanup);
  }
  return cleanup;
}
