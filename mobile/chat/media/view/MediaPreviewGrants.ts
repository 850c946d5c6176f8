import type { PrivateImageAccess } from "../../../../core/messages/images";
import type { MediaMembership } from "../previewFile";

/** An address that opens one picture for about half a minute. */
export type MediaGrant = PrivateImageAccess;

interface Entry {
  readonly grant: MediaGrant;
  readonly messageId: string;
}

const MOST_ENTRIES = 64;
const MOST_SETS = 24;
/** A grant that ends sooner is not worth beginning with. */
const SHORTEST_LIFE_MS = 1000;

/** The addresses that one chat's pictures were given lately, the oldest first. */
export class MediaPreviewGrants {
  readonly membership: MediaMembership;
  readonly #entries = new Map<string, Entry>();

  constructor(membership?: MediaMembership) {
    this.membership = membership;
  }

  get(key: string): MediaGrant | undefined {
    const grant = this.#entries.get(key)?.grant;
    if (grant && grant.expiresAtMs > Date.now() + SHORTEST_LIFE_MS) return grant;
    this.#entries.delete(key);
    return undefined;
  }

  put(key: string, grant: MediaGrant, messageId: string): void {
    this.#entries.delete(key);
    this.#entries.set(key, { grant, messageId });
    dropOldest(this.#entries, MOST_ENTRIES);
  }

  /** Keeps the grants of the messages that pass the test. */
  prune(keep: (messageId: string) => boolean): void {
    for (const [key, { messageId }] of this.#entries) {
      if (!keep(messageId)) this.#entries.delete(key);
    }
  }

  /** Forgets an address that could not be shown, unless another has taken its place. */
  invalidate(key: string, url: string): void {
    if (this.#entries.get(key)?.grant.url === url) this.#entries.delete(key);
  }
}

let knownAccount = "";
const sets = new Map<string, MediaPreviewGrants>();

/** The one set of a chat, for every screen that shows its media. Another account or login forgets all. */
export function sharedMediaPreviewGrants(
  accountKey: string,
  ownerKey: string,
  membership: MediaMembership,
): MediaPreviewGrants {
  if (accountKey !== knownAccount) sets.clear();
  knownAccount = accountKey;
  const known = sets.get(ownerKey);
  if (known) return known;
  const grants = new MediaPreviewGrants(membership);
  sets.set(ownerKey, grants);
  dropOldest(sets, MOST_SETS);
  return grants;
}

function dropOldest(map: Map<string, unknown>, most: number): void {
  const [oldest] = map.keys();
  if (map.size > most && oldest !== undefined) map.delete(oldest);
}
