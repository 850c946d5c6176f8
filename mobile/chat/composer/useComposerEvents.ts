import { useLayoutEffect, useState } from "react";
import type { ComposerEvents } from "../state/ChatSending";

/** The channel from the composer to the page; once the page is gone it reaches nobody. */
export function useComposerEvents(events: NonNullable<ComposerEvents["current"]>): ComposerEvents {
  const [channel] = useState<ComposerEvents>(() => ({ current: undefined }));
  useLayoutEffect(() => {
    channel.current = events;
  });
  useLayoutEffect(
    () => () => {
      channel.current = undefined;
    },
    [channel],
  );
  return channel;
}
