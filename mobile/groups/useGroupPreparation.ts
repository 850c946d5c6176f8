import { useCallback, useLayoutEffect, useMemo, useRef } from "react";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";

/** True while the page is in front, the session ready, and both are of the sign-in that they were of. */
export type IsStillCurrent = () => boolean;

/** What a page that changes a group prepares: reads, questions, requests, one task at a time. */
export type GroupPreparation = ReturnType<typeof useGroupPreparation>;

/** A task asks after its waits whether it is still current before it puts a question. What was agreed to goes on. */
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

  const capture = useCallback((): IsStillCurrent => {
    const noted = present.current;
    return () => noted?.enabled === true && noted === present.current;
  }, []);
  const { busy, error, notice, setError, setNotice, run: start } = useAction(circumstances);
  const run = useCallback(
    async (task: (isCurrent: IsStillCurrent) => Promise<void>) => {
      const isCurrent = capture();
      if (isCurrent()) await start(() => task(isCurrent));
    },
    [capture, start],
  );
  return { busy, error, notice, setError, setNotice, capture, run };
}
