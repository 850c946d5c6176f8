import { useEffect, useState } from "react";
import { WOBO_STICKER_IDS } from "../../../../core/messages/stickers";
import { whenIdle } from "../../../../platform/idle";
import { MediaComposer, type MediaComposerProps } from "./MediaComposer";

export interface ComposerMediaPanelProps extends Omit<MediaComposerProps, "prepareStickers"> {
  /** The panel is out of sight: its stickers are laid out little by little. */
  readonly prepare: boolean;
}

const FIRST_DELAY_MS = 550;
const NEXT_DELAY_MS = 64;
const AT_ONCE = 4;

/** The media panel, whose stickers are ready by the time that it is opened. */
export function ComposerMediaPanel({ prepare, ...panel }: ComposerMediaPanelProps) {
  const count = usePreparedStickers(prepare);
  return <MediaComposer {...panel} prepareStickers={prepare ? count : undefined} />;
}

function usePreparedStickers(prepare: boolean): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    if (!prepare) {
      setCount(0);
      return;
    }
    let prepared = 0;
    let cancelIdle = () => {};
    let timer: ReturnType<typeof setTimeout>;
    const wait = (delay: number) => {
      timer = setTimeout(() => {
        cancelIdle = whenIdle(() => {
          prepared = Math.min(prepared + AT_ONCE, WOBO_STICKER_IDS.length);
          setCount(prepared);
          if (prepared < WOBO_STICKER_IDS.length) wait(NEXT_DELAY_MS);
        });
      }, delay);
    };
    wait(FIRST_DELAY_MS);
    return () => {
      clearTimeout(timer);
      cancelIdle();
    };
  }, [prepare]);
  return count;
}
