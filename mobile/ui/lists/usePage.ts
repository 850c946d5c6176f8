import { useLayoutEffect, useMemo, useState } from "react";
import { useLocale } from "../../i18n/LocaleContext";
import { errorText } from "../page/texts";
import { useLatest } from "../page/useLatest";
import { useStore } from "../page/useStore";
import { ListPager, type PageLoader } from "./ListPager";

/**
 * A list of the server, read page by page. `identity` names the list: another one starts empty.
 * With "cursor-only" the screen keeps the items elsewhere and follows only the cursor here.
 */
export function usePage<Item, Cursor = string>(
  load: PageLoader<Item, Cursor>,
  keyOf: ((item: Item) => string) | "cursor-only",
  identity: string,
  enabled: boolean,
) {
  const { language } = useLocale();
  const source = useLatest({ load, keyOf: keyOf === "cursor-only" ? undefined : keyOf });
  const [pager] = useState(
    () => new ListPager<Item, Cursor>(identity, enabled, () => source.current),
  );
  // While drawing, so that an answer for the former list can't arrive in between.
  pager.guard.sync(identity, enabled);
  const { revision } = pager.guard;
  // The revision stands for identity and enabled.
  useLayoutEffect(() => {
    pager.open();
    return () => pager.close();
  }, [pager, revision]);

  const state = useStore(pager);
  return useMemo(() => {
    const view = { identity, revision };
    const isShown = state.identity === identity;
    const cursor = isShown ? state.cursor : undefined;
    return {
      items: isShown ? state.items : [],
      cursor,
      loaded: isShown && state.loaded,
      busy: state.busy,
      error: state.failure ? errorText(state.failure.cause, language) : "",
      refresh: () => pager.read(view),
      retry: () => pager.retry(view),
      refreshWith: (loader: PageLoader<Item, Cursor>) => pager.read(view, undefined, loader),
      more: async () => {
        const next = pager.getSnapshot().cursor;
        return next === undefined ? undefined : pager.read(view, next);
      },
      removeItem: (key: string) => pager.removeItem(key),
    };
  }, [pager, state, identity, revision, language]);
}
