import { readSettled } from "../../../core/social/groupReadRaces";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useKeptReading } from "../../ui/page/useKeptReading";
import { useLatest } from "../../ui/page/useLatest";

export interface AdmissionRead<Value> {
  /** Null when there is none, undefined before the first read. */
  readonly value: Value | undefined;
  readonly loading: boolean;
  readonly error: string;
  /** Resolves with the value, or undefined when it could not be read. */
  readonly refresh: () => Promise<Value | undefined>;
}

/** Reads one thing whenever the connection returns, or a group has changed. */
export function useAdmissionRead<Value>(
  readKey: string,
  enabled: boolean,
  read: () => Promise<Value>,
  onValue?: (value: Value) => void,
): AdmissionRead<Value> {
  const { scope, generation, groupsRevision, recoveryRevision } = useProduct().snapshot;
  const { language } = useLocale();
  const tell = useLatest(onValue);
  const { value, failure, busy, reading } = useKeptReading<Value>({
    key: JSON.stringify([scope?.scopeKey ?? null, generation, readKey]),
    revision: enabled ? `${groupsRevision}:${recoveryRevision}` : undefined,
    read: async () => {
      const answer = await readSettled(read);
      tell.current?.(answer);
      return answer;
    },
  });
  return {
    value,
    loading: busy,
    error: enabled && failure ? errorText(failure.cause, language) : "",
    refresh: async () => (enabled ? reading.refresh() : undefined),
  };
}
