import { useState } from "react";

/** The value known last for the key, while a newer one is read. */
export function useHeld<Value>(value: Value | undefined, key: string): Value | undefined {
  const [held, setHeld] = useState({ value, key });
  if (value !== undefined && (held.value !== value || held.key !== key)) setHeld({ value, key });
  return value ?? (held.key === key ? held.value : undefined);
}
