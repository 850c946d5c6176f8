/** A composite key as compact JSON text: no separator can be forged by a part of the key. */
export function jsonKey(...parts: readonly (string | number | boolean | null)[]): string {
  return JSON.stringify(parts);
}
