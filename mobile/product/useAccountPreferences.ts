import { useCallback, useEffect, useState } from "react";
import type { AccountPreferences } from "../../core/api/accountRecords";
import type { ApiClient } from "../../core/api/contract";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { appState } from "../../platform/appState";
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
  const latest = useLatest({ login, scopeKey, value: loaded?.value });

  const updateAccountPreferences = useCallback(
    (value: AccountPreferences) => {
      const { login, scopeKey, value: previous } = latest.current;
      setLoaded({ login, value });
      report("");
      if (scopeKey === undefined || JSON.stringify(value) === JSON.stringify(previous)) return;
      otherWindows.tell({ kind: "preferences", scopeKey, preferences: value });
    },
    [latest, report],
  );

  const [reloads, setReloads] = useState(0);
  const reloadAccountPreferences = useCallback(() => setReloads((count) => count + 1), []);

  useEffect(() => {
    const unhear = otherWindows.subscribe((news) => {
      if (news.kind !== "preferences" || news.scopeKey !== latest.current.scopeKey) return;
      setLoaded({ login: latest.current.login, value: news.preferences });
      // Two windows may have changed them at the same time: the server knows what came of it.
      reloadAccountPreferences();
    });
    const unlisten = appState.subscribe((active) => {
      if (active) reloadAccountPreferences();
    });
    return () => {
      unhear();
      unlisten();
    };
  }, [latest, reloadAccountPreferences]);

  const isReady = phase === "ready";
  // Every reload reads anew.
  useEffect(() => {
    if (!isReady) return undefined;
    const abort = new AbortController();
    api.getAccountPreferences(abort.signal).then(
      (value) => {
        if (abort.signal.aborted) return;
        setLoaded({ login, value });
        report("");
      },
      () => {
        if (!abort.signal.aborted) report("账号偏好加载失败，请在设置中重新加载。");
      },
    );
    return () => abort.abort();
  }, [api, isReady, login, report, reloads]);

  const accountPreferences = loaded?.login === login ? loaded.value : undefined;
  return { accountPreferences, updateAccountPreferences, reloadAccountPreferences };
}
