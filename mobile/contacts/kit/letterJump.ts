import { useEffect, useRef, useState } from "react";
import type { SearchDraft } from "../../ui/lists/searchDraft";

/** A letter was pressed; its first row may still be on a page that has not been read. */
export interface LetterJump {
  readonly letter: string;
  /** The search text and the list that it was pressed in. */
  readonly query: string;
  readonly scope: string;
}

export interface LetterJumpList {
  readonly query: string;
  readonly scope: string;
  readonly enabled: boolean;
  readonly failed: boolean;
  readonly busy: boolean;
  /** Position of the first row of every letter that is shown. */
  readonly starts: ReadonlyMap<string, number>;
  /** Of the next page; any text for a list that has to be read anew. */
  readonly cursor: string | undefined;
  /** The page that was last asked for because of this jump. */
  readonly requested: string | undefined;
}

export type LetterJumpStep =
  | { readonly kind: "scroll"; readonly position: number }
  | { readonly kind: "load"; readonly cursor: string }
  | { readonly kind: "wait" | "end" };

const END: LetterJumpStep = { kind: "end" };

/** What to do next on the way to a letter. Every page is asked for once, so that the way has an end. */
export function letterJumpStep(jump: LetterJump, now: LetterJumpList): LetterJumpStep {
  const isSameList = jump.query === now.query && jump.scope === now.scope;
  if (!isSameList || !now.enabled) return END;
  const position = now.starts.get(jump.letter);
  if (position !== undefined) return { kind: "scroll", position };
  if (now.busy) return { kind: "wait" };
  if (now.cursor === undefined || now.cursor === now.requested) return END;
  // What failed before the letter was pressed is tried again.
  if (now.failed && now.requested !== undefined) return END;
  return { kind: "load", cursor: now.cursor };
}

export interface LetterJumpOptions extends Omit<LetterJumpList, "query" | "requested"> {
  readonly draft: SearchDraft;
  readonly more: () => void;
  readonly scrollTo: (position: number) => void;
}

/** Leads from a pressed letter to its first row, reading further pages as long as none has it. */
export function useLetterJump({ draft, more, scrollTo, ...list }: LetterJumpOptions) {
  const [jump, setJump] = useState<LetterJump>();
  const requested = useRef<string>(undefined);
  useEffect(() => draft.subscribe(() => setJump(undefined)), [draft]);
  useEffect(() => {
    if (!jump) return;
    const step = letterJumpStep(jump, {
      ...list,
      query: draft.getText(),
      requested: requested.current,
    });
    if (step.kind === "wait") return;
    if (step.kind === "load") {
      requested.current = step.cursor;
      more();
      return;
    }
    if (step.kind === "scroll") scrollTo(step.position);
    setJump(undefined);
  });
  return {
    press(letter: string) {
      requested.current = undefined;
      setJump({ letter, query: draft.getText(), scope: list.scope });
    },
    cancel: () => setJump(undefined),
  };
}
