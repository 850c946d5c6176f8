/** How long a notice stays when nothing else is asked for, in milliseconds. */
export const DEFAULT_NOTICE_MS = 2000;

/**
 * Runs `expire` after the duration, or later where the person's settings ask for more time.
 * A duration of 0 never expires. Returns the cancellation.
 */
export function scheduleFeedbackDismissal(
  duration: number,
  expire: () => void,
  recommendedTimeout?: (duration: number) => Promise<number>,
): () => void {
  if (duration <= 0) return () => undefined;
  const startedAt = performance.now();
  let pending = true;
  const fire = () => {
    pending = false;
    expire();
  };
  let timer = setTimeout(fire, duration);
  recommendedTimeout?.(duration).then(
    (recommended) => {
      if (!pending || !Number.isFinite(recommended) || recommended <= duration) return;
      clearTimeout(timer);
      timer = setTimeout(fire, Math.max(0, recommended - (performance.now() - startedAt)));
    },
    // Without an answer the asked duration holds.
    () => undefined,
  );
  return () => {
    pending = false;
    clearTimeout(timer);
  };
}
