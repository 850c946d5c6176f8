import { use, useLayoutEffect, useMemo, useState } from "react";
import { renderLocalizedText } from "../../../core/i18n/localizedText";
import { useLocale } from "../../i18n/LocaleContext";
import { ActionRunner } from "./ActionRunner";
import { ChatPageContext, ProductContext } from "./productContext";
import { errorText } from "./texts";
import { useLatest } from "./useLatest";
import { useStore } from "./useStore";

/**
 * The actions of one screen, one at a time, with its busy flag and texts for `Feedback`.
 * Everything begins afresh when the page leaves the front, the login changes or `resetKey` does.
 */
export function useAction(resetKey?: unknown) {
  const { language } = useLocale();
  // Inside a chat not the second: messages anywhere would draw the chat anew.
  const page = use(ChatPageContext) ?? use(ProductContext);
  const active = page?.active ?? true;
  const generation = page?.snapshot.generation;

  const isActive = useLatest(active);
  const [runner] = useState(() => new ActionRunner(() => isActive.current));
  // A change of any of them is a new beginning.
  useLayoutEffect(() => {
    runner.open();
    return () => runner.close();
  }, [runner, active, generation, resetKey]);

  const state = useStore(runner);
  return useMemo(() => {
    const { busy, failure, error, readError, notice } = state;
    const failed = failure && errorText(failure.cause, language);
    return {
      busy,
      error: failure && !failure.read ? (failed ?? "") : renderLocalizedText(error, language),
      readError: failure?.read ? (failed ?? "") : renderLocalizedText(readError, language),
      notice: renderLocalizedText(notice, language),
      setNotice: runner.setNotice,
      setError: runner.setError,
      setReadError: runner.setReadError,
      run: runner.run,
      runRead: runner.runRead,
    };
  }, [runner, state, language]);
}
