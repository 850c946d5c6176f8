import type { DigestDoor, FilesDoor } from "../../platform/doors";

/** What an account remembers on this device about its contacts, the oldest entries first. */
export interface ContactLocalState {
  readonly deletedFriends: readonly string[];
  readonly dismissedRequests: readonly string[];
}

export const MAX_LOCAL_CONTACTS = 500;
const MAX_ENTRY = 512;
const EMPTY: ContactLocalState = { deletedFriends: [], dismissedRequests: [] };

/** Whatever was stored, with every malformed entry left out. */
export function parseContactLocalState(value: unknown): ContactLocalState {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return EMPTY;
  const { deletedFriends, dismissedRequests } = value as Record<string, unknown>;
  return {
    deletedFriends: entries(deletedFriends),
    dismissedRequests: entries(dismissedRequests),
  };
}

function entries(list: unknown): string[] {
  if (!Array.isArray(list)) return [];
  const isEntry = (entry: unknown): entry is string =>
    typeof entry === "string" && entry.length > 0 && entry.length <= MAX_ENTRY;
  return [...new Set(list.filter(isEntry))].slice(0, MAX_LOCAL_CONTACTS);
}

export interface ContactFileDoors {
  readonly files: Pick<FilesDoor, "documentDirectory" | "readText" | "writeText">;
  readonly sha256Hex: DigestDoor["sha256Hex"];
}

/** Never fails: an account without a readable file has nothing to remember. */
export async function readContactLocalState(
  doors: ContactFileDoors,
  scopeKey: string,
): Promise<ContactLocalState> {
  try {
    const path = await contactFile(doors, scopeKey);
    const text = path && (await doors.files.readText(path));
    return text ? parseContactLocalState(JSON.parse(text)) : EMPTY;
  } catch {
    return EMPTY;
  }
}

/** Never fails: tells whether it was written. */
export async function writeContactLocalState(
  doors: ContactFileDoors,
  scopeKey: string,
  state: ContactLocalState,
): Promise<boolean> {
  try {
    const path = await contactFile(doors, scopeKey);
    if (path) await doors.files.writeText(path, JSON.stringify(parseContactLocalState(state)));
    return path !== undefined;
  } catch {
    // The former file stays.
    return false;
  }
}

async function contactFile({ files, sha256Hex }: ContactFileDoors, scopeKey: string) {
  const { documentDirectory } = files;
  if (!documentDirectory) return undefined;
  return `${documentDirectory}contact-local-v1-${await sha256Hex(scopeKey)}.json`;
}
