/** Undefined when the text is not JSON: the checks that follow refuse both alike. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
