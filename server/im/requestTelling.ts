import type { Hub } from "../Hub";
import type { RequestTelling } from "../store/records";

const TIMES_A_DAY = 3;
const DAY_MS = 86_400_000;

/**
 * Whoever asks the same person or group again and again is heard a few times a day; after that the telling stays
 * as it was, and the request is only kept.
 */
export function nextTelling(hub: Hub, earlier: RequestTelling | undefined): RequestTelling {
  const now = hub.now();
  const position = hub.store.order + 1;
  const isRecent = earlier && Math.abs(now - earlier.since) < DAY_MS;
  if (!isRecent) return { since: now, times: 1, position };
  return earlier.times < TIMES_A_DAY ? { ...earlier, times: earlier.times + 1, position } : earlier;
}
