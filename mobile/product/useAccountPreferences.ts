import { useCallback, useEffect, useState } from "react";
import type { AccountPreferences } from "../../core/api/accountRecords";
import type { ApiClient } from "../../core/api/contract";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { useLatest } from "../ui/page/useLatest";

interface LoadedPreferences {
  readonly login: string;
  readonly value: AccountPreferences;
}

/** The preferences of the signed-in account; none until they were read in this session. */
export function useAccountPreferences(
  api: ApiClient,
  { phase, scope, generation }: SessionSnapshot,
  report: (issue: string) => void,
) {
  const login = JSON.stringify([scope?.scopeKey, generation]);
  const [loaded, setLoaded] = useState<LoadedPreferences>();
  const newestLogin = useLatest(login);

  const updateAccountPreferences = useCallback(
    (value: AccountPreferences) => {
      setLoaded({ login: newestLogin.current, value });
      report("");
    },
    [newestLogin, report],
  );

  const [reloads, setReloads] = useState(0);
  const reloadAccountPreferences = useCallback(() => setReloads((count) => count + 1), []);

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
