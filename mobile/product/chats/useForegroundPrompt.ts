import { useCallback, useEffect, useRef } from "react";
import { appState } from "../../../platform/appState";
import { type Prompt, usePrompt } from "../../ui/feedback/prompt";

/** Questions that go when the app leaves the front: who comes back later must not delete with one tap. */
export function useForegroundPrompt(): Prompt {
  const prompt = usePrompt();
  const withdraw = useRef<() => void>(undefined);
  useEffect(
    () =>
      appState.subscribe((active) => {
        if (!active) withdraw.current?.();
      }),
    [],
  );
  return useCallback(
    (...question) => {
      withdraw.current = prompt(...question);
      return withdraw.current;
    },
    [prompt],
  );
}
