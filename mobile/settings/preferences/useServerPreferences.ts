import { useCallback, useEffect, useState } from "react";
import type { AccountPreferenceChange } from "../../../core/api/accountRecords";
import { CoreError } from "../../../core/kernel/CoreError";
import { againWhenBack } from "../../../core/session/comingBack";
import { canAccessAccountSettings } from "../../shell/account/accountAccess";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { useLatest } from "../../ui/page/useLatest";

/** Asked before a change is sent; `false` stops it without a word. */
export type BeforeChange = (signal: AbortSignal) => Promise<boolean>;
export type AfterChange = () => Promise<void>;

/**
 * The preferences that the account keeps on its server, for one page: read when the page comes to the front, changed
 * one at a time. A change without a sure answer is `uncertain` until they have been read again.
 */
export function useServerPreferences(mode: "chat" | "account" = "chat") {
  const p = useProduct();
  const { api, snapshot, active, ready } = p;
  const { generation } = snapshot;
  const isReachable = canAccessAccountSettings(snapshot);
  const action = useAction(isReachable ? "signed-in" : "unavailable");
  const [uncertain, setUncertain] = useState(false);
  const [readGeneration, setReadGeneration] = useState<number>();

  const latest = useLatest({ ...p, isReachable, generation });
  const { run, runRead } = action;

  const reload = useCallback((): void => {
    if (!latest.current.isReachable) return;
    const { generation: asked } = latest.current;
    void runRead(
      (signal) => api.getAccountPreferences(signal),
      (preferences) => {
        latest.current.updateAccountPreferences(preferences);
        setReadGeneration(asked);
        setUncertain(false);
      },
    );
  }, [api, latest, runRead]);

  const isDue = active && isReachable && (mode === "account" || ready);
  // Again in every session and whenever the page comes back to the front.
  useEffect(() => {
    if (isDue) reload();
  }, [isDue, generation, reload]);

  const change = (
    wanted: AccountPreferenceChange,
    before?: BeforeChange,
    after?: AfterChange,
  ): void => {
    if (!isReachable) return;
    void run(
      async (signal) => {
        if (before && (!(await before(signal)) || signal.aborted)) return undefined;
        try {
          // Whoever leaves the page has changed it all the same: the request goes on, and its answer counts.
          const preferences = await againWhenBack(latest.current.session, undefined, () =>
            api.changeAccountPreference(wanted),
          );
          latest.current.updateAccountPreferences(preferences);
          await after?.().catch((failure: unknown) => {
            throw new FollowUpFailure(failure);
          });
          return preferences;
        } catch (failure) {
          // It may have been made, and the page no longer says so.
          if (signal.aborted) latest.current.reloadAccountPreferences();
          else if (!isRefusal(failure)) setUncertain(true);
          throw failure instanceof FollowUpFailure ? failure.cause : failure;
        }
      },
      (preferences) => {
        if (!preferences) return;
        setUncertain(false);
        action.setNotice("已保存。");
      },
    );
  };

  return {
    p,
    action,
    uncertain,
    loaded: isReachable && readGeneration === generation,
    reload,
    change,
  };
}

/** The change itself was made; what had to follow it was not. */
class FollowUpFailure extends Error {
  constructor(cause: unknown) {
    super("Follow-up failed", { cause });
  }
}

/** The server said no: the preferences are as they were. */
function isRefusal(failure: unknown): boolean {
  if (!(failure instanceof CoreError)) return false;
  const { code, status } = failure;
  return (
    code === "INCOMPATIBLE_INSTANCE" ||
    (code === "HTTP_ERROR" && status !== undefined && status < 500)
  );
}
