import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import type { ApiClient } from "../../core/api/contract";
import type { UserPresence } from "../../core/api/presenceRecords";
import { VisiblePresence } from "../../core/messages/presence/VisiblePresence";
import { appState } from "../../platform/appState";
import { useStore } from "./page/useStore";

const PresenceContext = createContext<VisiblePresence | undefined>(undefined);

export interface PresenceProviderProps {
  readonly api: ApiClient;
  /** Names the account and the session: another one starts without any record. */
  readonly scope: string;
  readonly ready: boolean;
  readonly children?: ReactNode;
}

/** Asks who is online while the session is ready and the app in front. */
export function PresenceProvider({ api, scope, ready, children }: PresenceProviderProps) {
  const [made, setMade] = useState<{ api: ApiClient; scope: string; watcher: VisiblePresence }>();
  useEffect(() => {
    const watcher = new VisiblePresence(api);
    setMade({ api, scope, watcher });
    return () => watcher.dispose();
  }, [api, scope]);

  const watcher = made && made.api === api && made.scope === scope ? made.watcher : undefined;
  useEffect(() => {
    if (!watcher) return;
    watcher.setActive(ready && appState.isActive());
    const unsubscribe = appState.subscribe((active) => watcher.setActive(ready && active));
    return () => {
      unsubscribe();
      watcher.setActive(false);
    };
  }, [watcher, ready]);
  return <PresenceContext value={watcher}>{children}</PresenceContext>;
}

/** What is known of one person; watches them as long as it is used. */
export function usePresence(userId: string | undefined, enabled = true): UserPresence | undefined {
  const watcher = useContext(PresenceContext);
  const watched = enabled ? userId : undefined;
  useWatched(watcher, watched);
  const peer = useMemo(
    () =>
      watcher && watched !== undefined
        ? { subscribe: (listener: () => void) => watcher.subscribePeer(watched, listener) }
        : undefined,
    [watcher, watched],
  );
  return useStore(peer, () =>
    watched === undefined ? undefined : watcher?.snapshot().get(watched),
  );
}

/** Whether the server tells who is online; unknown before it has answered. */
export function usePresenceAvailability(
  userId: string | undefined,
  enabled: boolean,
): boolean | undefined {
  const watcher = useContext(PresenceContext);
  useWatched(watcher, enabled ? userId : undefined);
  return useStore(watcher, () => watcher?.enabledSnapshot());
}

function useWatched(watcher: VisiblePresence | undefined, userId: string | undefined): void {
  useEffect(() => {
    return userId === undefined ? undefined : watcher?.watch(userId);
  }, [watcher, userId]);
}
