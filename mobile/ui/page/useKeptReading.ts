import { useEffect, useMemo } from "react";
import { repeatOvertaken } from "../../../core/session/state/repeatOvertaken";
import { KeptReading } from "../../../lib/KeptReading";
import { useLatest } from "./useLatest";
import { useStore } from "./useStore";

export interface KeptReadingOptions<Value> {
  /** Names what is read, and for which sign-in. Nothing is kept for another one. */
  readonly key: string;
  /** Another one whenever what is read may have changed; undefined while it can't be read. */
  readonly revision: string | undefined;
  readonly read: (known: () => Value | undefined) => Promise<Value>;
  /** What is known of it already. */
  readonly first?: () => Value | undefined;
}

/** Something that the page shows and reads again after events; it stays on the screen meanwhile. */
export function useKeptReading<Value>(options: KeptReadingOptions<Value>) {
  const { key, revision } = options;
  const latest = useLatest(options);
  const repeated = <Result>(read: () => Promise<Result>) =>
    repeatOvertaken(() => latest.current.revision !== undefined, read);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what `first` gives counts only at the beginning
  const reading = useMemo(
    () =>
      new KeptReading<Value>(
        (known) => repeated(() => latest.current.read(known)),
        options.first?.(),
      ),
    [latest, key],
  );
  useEffect(() => {
    if (revision === undefined) return;
    reading.renew(revision);
    return () => reading.rest();
  }, [reading, revision]);
  const { value, failure, busy } = useStore(reading);
  const isReadable = revision !== undefined;
  return {
    value,
    /** Nothing has come since that may have changed it. */
    isCurrent: isReadable && reading.isOf(revision),
    failure: isReadable ? failure : undefined,
    busy,
    reading,
    /** For a reading beside this one: makes it again when a change has overtaken it. */
    repeated,
  };
}
