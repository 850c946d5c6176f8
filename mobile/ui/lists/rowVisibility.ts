import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { appState } from "../../../platform/appState";
import { useStore } from "../page/useStore";
import { VisibleKeyStore } from "./VisibleKeyStore";

export interface RowVisibilityBundle {
  readonly visibleKeys: VisibleKeyStore;
  readonly viewabilityConfig: {
    readonly itemVisiblePercentThreshold: number;
    readonly minimumViewTime: number;
  };
  readonly onViewableItemsChanged: (report: {
    readonly viewableItems: readonly { readonly key: string }[];
  }) => void;
}

/** What a list needs so that its rows know whether they are on the screen. `inFront`: nothing covers the list. */
export function useRowVisibility(inFront = true): RowVisibilityBundle {
  const [bundle] = useState(() => {
    const visibleKeys = new VisibleKeyStore();
    return {
      visibleKeys,
      viewabilityConfig: { itemVisiblePercentThreshold: 5, minimumViewTime: 60 },
      onViewableItemsChanged: ({ viewableItems }) =>
        visibleKeys.update(viewableItems.map(({ key }) => key)),
    } satisfies RowVisibilityBundle;
  });
  useLayoutEffect(() => {
    bundle.visibleKeys.cover(!inFront);
  }, [bundle, inFront]);
  return bundle;
}

export function useVisibleKey(store: VisibleKeyStore, key: string, enabled = true): boolean {
  const row = useMemo(
    () =>
      enabled ? { subscribe: (listener: () => void) => store.subscribe(key, listener) } : undefined,
    [store, key, enabled],
  );
  return useStore(row, () => enabled && store.has(key));
}

export interface RowVisibilityProps {
  readonly store: VisibleKeyStore;
  readonly id: string;
  readonly enabled?: boolean;
  readonly children: (visible: boolean) => ReactNode;
}

export function RowVisibility({ store, id, enabled, children }: RowVisibilityProps): ReactNode {
  return children(useVisibleKey(store, id, enabled));
}

export interface HistoryPrefetcher {
  setVisible(conversationIds: readonly string[]): void;
}

/** Prepares the history of the chats on the screen while the app is in front. */
export function useVisibleHistoryPrefetch(
  prefetcher: HistoryPrefetcher,
  visibleChatIds: readonly string[],
  enabled: boolean,
): void {
  const wanted = useRef<readonly string[]>([]);
  useEffect(() => {
    wanted.current = enabled ? visibleChatIds : [];
    prefetcher.setVisible(appState.isActive() ? wanted.current : []);
  }, [prefetcher, visibleChatIds, enabled]);
  useEffect(() => {
    const unsubscribe = appState.subscribe((active) =>
      prefetcher.setVisible(active ? wanted.current : []),
    );
    return () => {
      unsubscribe();
      prefetcher.setVisible([]);
    };
  }, [prefetcher]);
}
