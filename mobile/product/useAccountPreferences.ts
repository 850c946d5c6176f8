import { useCallback, useEffect, useRef, useState } from "react";
import type { AccountPreferences } from "../../core/api/accountRecords";
import type { ApiClient } from "../../core/api/contract";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { onReturn } from "../../platform/onReturn";
import { otherWindows } from "../../platform/otherWindows";
import { useLatest } from "../ui/page/useLatest";

interface LoadedPreferences {
  readonly login: string;
  readonly value: AccountPreferences;
}

/**
 * The preferences of the signed-in account; none until they were read in this session. Other windows hear of a change
 * at once; one made on another device is found when the app comes to the front.
 */
export function useAccountPreferences(
  api: ApiClient,
  { phase, scope, generation }: SessionSnapshot,
  report: (issue: string) => void,
) {
  const scopeKey = scope?.scopeKey;
  const login = JSON.stringify([scopeKey, generation]);
  const [loaded, setLoaded] = useState<LoadedPreferences>();
  const accountPreferences = loaded?.login === login ? loaded.value : undefined;
  const latest = useLatest({ login, scopeKey, value: accountPreferences });

  /** A read that began before the last change knows nothing of it. */
  const changes = useRef(0);
  const updateAccountPreferences = useCallback(
    (value: AccountPreferences) => {
      const { login, scopeKey, value: previous } = latest.current;
      changes.current += 1;
      setLoaded({ login, value });
      report("");
      if (scopeKey === undefined || JSON.stringify(value) === JSON.stringify(previous)) return;
      otherWindows.tell({ kind: "preferences", scopeKey, preferences: value });
    },
    [latest, report],
  );

  /** Replaced to read anew. A quiet one only checks what is known: failing, it changes nothing. */
  const [reading, setReading] = useState({ quiet: false });
  const reloadAccountPreferences = useCallback(() => setReading({ quiet: false }), []);

  useEffect(() => {
    const unhear = otherWindows.subscribe((news) => {
      if (news.kind !== "preferences" || news.scopeKey !== latest.current.scopeKey) return;
      setLoaded({ login: latest.current.login, value: news.preferences });
      // Two windows may have changed them at the same time: the server knows what came of it.
      setReading({ quiet: true });
    });
    const unlisten = onReturn(() => setReading({ quiet: true }));
    return () => {
      unhear();
      unlisten();
    };
  }, [latest]);

  const isReady = phase === "ready";
  useEffect(() => {
    if (!isReady) return undefined;
    const abort = new AbortController();
    const known = changes.current;
    api.getAccountPreferences(abort.signal).then(
      (value) => {
        if (abort.signal.aborted || changes.current !== known) return;
        setLoaded({ login, value });
        report("");
      },
      () => {
        if (abort.signal.aborted || (reading.quiet && latest.current.value)) return;
        report("账号偏好加载失败，请在设置中重新加载。");
      },
    );
    return () => abort.abort();
  }, [api, isReady, login, report, reading, latest]);

  return { accountPreferences, updateAccountPreferences, reloadAccountPreferences };
}
