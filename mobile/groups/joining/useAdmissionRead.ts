import { useCallback, useEffect, useState } from "react";
import { readSettled } from "../../../core/social/groupReadRaces";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { AdmissionReader } from "./AdmissionReader";
import { useAdmissionGuard } from "./useAdmissionGuard";

export interface AdmissionRead<Value> {
  /** Null when there is none, undefined before the first read. */
  readonly value: Value | undefined;
  /** The value is of now. */
  readonly loaded: boolean;
  readonly loading: boolean;
  readonly error: string;
  /** Resolves with the value when the read counted. */
  readonly refresh: () => Promise<{ readonly value: Value } | undefined>;
}

/** Reads one thing whenever the page comes to the front, the connection returns, or a group has changed. */
export function useAdmissionRead<Value>(
  readKey: string,
  enabled: boolean,
  read: () => Promise<Value>,
  onValue?: (value: Value) => void,
): AdmissionRead<Value> {
  const { scope, generation, groupsRevision, recoveryRevision } = useProduct().snapshot;
  const { language } = useLocale();
  const { epoch, capture } = useAdmissionGuard(readKey);
  const key = JSON.stringify([scope?.scopeKey ?? null, generation, readKey]);
  const stamp = JSON.stringify([key, epoch, groupsRevision, recoveryRevision, enabled]);
  const latest = useLatest({ stamp, enabled, read, onValue, capture });
  const [reader] = useState(() => new AdmissionReader<Value>());
  const { held, failure, reading } = useStore(reader);

  const refresh = useCallback(async () => {
    const now = latest.current;
    if (!enabled || !now.enabled || now.stamp !== stamp) return undefined;
    const check = now.capture();
    return reader.read({
      key,
      stamp,
      isWanted: () => check() && latest.current.enabled && latest.current.stamp === stamp,
      read: () => readSettled(now.read, 3),
      onValue: now.onValue,
    });
  }, [reader, latest, key, stamp, enabled]);

  useEffect(() => {
    if (enabled) void refresh();
    return () => reader.disown();
  }, [reader, refresh, enabled]);

  return {
    value: held?.key === key ? held.value : undefined,
    loaded: enabled && held?.stamp === stamp,
    loading: reading === stamp,
    error: failure?.stamp === stamp ? errorText(failure.cause, language) : "",
    refresh,
  };
}
