import { CoreError, toldRefusal } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import {
  type GroupOperationReading,
  type GroupOperationRequest,
  groupOperationMatches,
} from "./groupAdmission";
import type { GroupMutationTiming } from "./groupMutationMatching";

/** A group changed between the calls that read it. Whoever asked reads again. */
export class GroupReadRaceError extends CoreError {
  readonly groupReadRace = true;

  constructor(message = "群组资料已变化，请重新查询。") {
    super("IM_NOT_READY", message);
  }
}

export function isGroupReadRaceError(value: unknown): boolean {
  if (!(value instanceof Error)) return false;
  const { groupReadRace, code } = value as { groupReadRace?: unknown; code?: unknown };
  return groupReadRace === true && code === "IM_NOT_READY";
}

/** Reads once more when a change has cut through: in a busy account that happens again and again. */
export async function readSettled<Value>(
  read: () => Promise<Value>,
  attempts = 10,
): Promise<Value> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await read();
    } catch (cause) {
      if (attempt === attempts || !isGroupReadRaceError(cause)) throw cause;
    }
  }
}

export interface GroupMutationConfirmationOptions {
  readonly read: () => Promise<GroupOperationReading>;
  readonly signal?: AbortSignal | undefined;
  /** For the whole wait. */
  readonly timeoutMs: number;
  /** Fails when the account or session of the caller is gone. */
  readonly assertCurrent: () => void;
  /** False takes the first reading during which nothing changed, whatever it shows. */
  readonly waitForMatch?: boolean | undefined;
}

const PAUSE_MS = 200;

/** Reads a group again and again, until a reading shows the operation. */
export async function waitForGroupMutationConfirmation(
  request: GroupOperationRequest,
  timing: GroupMutationTiming,
  { read, signal, timeoutMs, assertCurrent, waitForMatch = true }: GroupMutationConfirmationOptions,
): Promise<GroupOperationReading> {
  let deadline: AbortSignal | undefined;
  const readUntilAccepted = async (ended: AbortSignal) => {
    deadline = ended;
    while (!ended.aborted) {
      assertCurrent();
      const reading = await read().catch(skipRace);
      if (ended.aborted) break;
      assertCurrent();
      const isAccepted =
        reading && (!waitForMatch || groupOperationMatches(request, reading, timing).matches);
      if (isAccepted) return reading;
      await pause(ended);
    }
    // Nobody hears this: the caller has already been told how the wait ended.
    throw unconfirmed();
  };
  try {
    return await withDeadline(readUntilAccepted, { signal, timeoutMs });
  } catch (failure) {
    // A read may run into a timeout of its own, which is passed on. That it was refused says nothing of the operation.
    const isOver = deadline?.aborted && !signal?.aborted;
    throw isOver || toldRefusal(failure) ? unconfirmed() : failure;
  }
}

function unconfirmed(): CoreError {
  return new CoreError("IM_FAILURE", "群管理结果尚未确认，请检查原操作结果。");
}

function skipRace(failure: unknown): undefined {
  if (!isGroupReadRaceError(failure)) throw failure;
}

function pause(ended: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      ended.removeEventListener("abort", finish);
      resolve();
    };
    const timer = setTimeout(finish, PAUSE_MS);
    ended.addEventListener("abort", finish);
  });
}
