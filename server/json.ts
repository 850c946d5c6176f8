/** Several times what the largest request lists. Checks look at every value, and would hold up all others for seconds. */
const MOST_VALUES = 10_000;

/** Undefined when the text is not JSON, or holds more than anybody asks for: the checks that follow refuse both alike. */
export function parseJson(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    return isEndless(value) ? undefined : value;
  } catch {
    return undefined;
  }
}

function isEndless(value: unknown): boolean {
  const found = [value];
  // It grows meanwhile.
  for (const one of found) {
    if (found.length > MOST_VALUES) return true;
    if (typeof one === "object" && one !== null)
      found.push(...Object.values(one).slice(0, MOST_VALUES));
  }
  return false;
}
