import type { CoreError } from "../kernel/CoreError";
import { ConnectionState } from "./state/ConnectionState";
import type { SessionCore } from "./state/SessionCore";
import type { SessionPhase } from "./state/SessionSnapshot";

/** What every new connection, and the time without one, starts from. */
export const EMPTY_SESSION = {
  error: undefined,
  backgroundReadError: undefined,
  conversations: [],
  messages: [],
  contactsRevision: 0,
  recoveryRevision: 0,
  groupsRevision: 0,
  leftGroupIds: undefined,
} as const;

/** Drops everything that belongs to the connection. Publishes nothing and leaves the lease alone. */
export function detach(core: SessionCore): void {
  // The batches that wait belong to an ended lease: they change nothing and tell their callers.
  core.historyBatches.flush();
  core.options.historyWorker?.reset();
  const ended = core.connection;
  core.connection = new ConnectionState();
  try {
    ended.metrics?.dispose();
  } catch {
    // Measuring never stops a session from ending.
  }
  clearTimeout(ended.transitionTimer);
  clearTimeout(ended.windowTimer);
  clearTimeout(ended.heldTimer);
  core.groupHistory.reset();
  core.conversationReads.cancelQueued();
  ended.unsubscribeIm?.();
}

/** Ends the session for good; only a new connect or a logout goes on from here. */
export function endSession(core: SessionCore, phase: SessionPhase, error: CoreError): void {
  core.scope.invalidate();
  core.lease = undefined;
  detach(core);
  core.publish({ phase, generation: core.scope.generation, error });
}
