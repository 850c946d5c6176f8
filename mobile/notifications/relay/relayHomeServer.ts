import type { RelayOperation } from "../../../core/api/contract";
import { CoreError } from "../../../core/kernel/CoreError";
import type { RelayOwner } from "./RelaySessionState";

const MAX_CALLS = 3;

/** The calls of the whole program that are still on their way. */
const running = new Set<{ readonly owner: RelayOwner }>();

/**
 * Calls the home server for one sign-in. The reply is unchecked. Calls of two sign-ins never run side by side: one
 * that has passed its deadline may still change what the next one relies on.
 */
export async function callHomeServer(
  owner: RelayOwner,
  operation: RelayOperation,
  body: object,
  signal: AbortSignal,
): Promise<unknown> {
  const isForeign = [...running].some((call) => call.owner !== owner);
  if (isForeign || running.size >= MAX_CALLS) throw new Error("旧通知转发请求仍未结束。");
  const call = { owner };
  running.add(call);
  let wasSent = false;
  try {
    return await owner.api.post(operation, body, signal, (ended) => {
      wasSent = true;
      void owner.track(ended.finally(() => running.delete(call)));
    });
  } finally {
    if (!wasSent) running.delete(call);
  }
}

/** The home server does not know the binding or the event. */
export function isRelayNotFound(failure: unknown): boolean {
  return (
    failure instanceof CoreError &&
    failure.code === "HTTP_ERROR" &&
    failure.status === 404 &&
    failure.serverCode === "PUSH_RELAY_NOT_FOUND"
  );
}
