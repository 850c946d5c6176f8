import { useCallback, useLayoutEffect, useMemo, useRef } from "react";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";

/** What a page that changes a group prepares: reads, questions, requests, one task at a time. */
export type GroupPreparation = ReturnType<typeof useGroupPreparation>;

/** `capture` before a wait, and ask what it gives before a question is put. What was agreed to goes on. */
export function useGroupPreparation(pageKey: string) {
  const { session, snapshot, active, ready } = useProduct();
  const { scope, generation } = snapshot;
  const enabled = active && ready;
  // Stands for all that a running task depends on.
  const circumstances = useMemo(
    () => ({ enabled }),
    [session, scope?.scopeKey, generation, pageKey, enabled],
  );
  const present = useRef<{ readonly enabled: boolean }>(undefined);
  useLayoutEffect(() => {
    present.current = circumstances;
    return () => {
      present.current = undefined;
    };
  }, [circumstances]);

  /** True while the page is in front, the session ready, and both are of the sign-in that they were of. */
  const capture = useCallback(() => {
    const noted = present.current;
    return () => noted?.enabled === true && noted === present.current;
  }, []);
  const { busy, error, notice, setError, setNotice, run } = useAction(circumstances);
  return { busy, error, notice, setError, setNotice, capture, run };
}
