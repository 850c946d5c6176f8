const MAX_LINK_LENGTH = 4096;

type LinkKind = "contact" | "group";

/** A link of the app's own scheme, or undefined when it would be too long to be read back. */
export function writeAppLink(
  kind: LinkKind,
  fields: Readonly<Record<string, string>>,
): string | undefined {
  const link = `velmar-chat://${kind}?${new URLSearchParams(fields)}`;
  return link.length > MAX_LINK_LENGTH ? undefined : link;
}

/** The fields of a link that has exactly the given ones, each once. */
export function readAppLink<Name extends string>(
  kind: LinkKind,
  text: string,
  names: readonly Name[],
): Record<Name, string> | undefined {
  if (text.length > MAX_LINK_LENGTH || !text.startsWith(`velmar-chat://${kind}?`)) return undefined;
  const url = parseUrl(text);
  if (url?.hash !== "") return undefined;
  const pairs = [...url.searchParams];
  const fields = Object.fromEntries(pairs) as Record<Name, string>;
  const isWhole =
    pairs.length === names.length && names.every((name) => Object.hasOwn(fields, name));
  return isWhole ? fields : undefined;
}

function parseUrl(text: string): URL | undefined {
  try {
    return new URL(text);
  } catch {
    return undefined;
  }
}
