import { CoreError } from "../kernel/CoreError";
import type { ApiCore } from "./ApiCore";

/** Runs work that the caller's signal and the end of the sign-in both stop at once. */
export async function trackedRequest<Result>(
  core: ApiCore,
  signal: AbortSignal | undefined,
  staleText: string,
  work: (handle: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const { generation } = core;
  const handle = new AbortController();
  const abort = () => handle.abort();
  if (signal?.aborted) abort();
  signal?.addEventListener("abort", abort);
  core.tracked.add(handle);
  try {
    const result = await work(handle.signal);
    core.assertGeneration(generation, staleText);
    return result;
  } catch (failure) {
    // A request that the end of the sign-in has stopped was not cancelled by its caller.
    if (core.generation !== generation && handle.signal.aborted) {
      throw new CoreError("STALE_SESSION", staleText);
    }
    throw failure;
  } finally {
    signal?.removeEventListener("abort", abort);
    core.tracked.delete(handle);
    abort();
  }
}
