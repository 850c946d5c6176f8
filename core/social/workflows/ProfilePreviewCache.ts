import type { AccountProfile } from "../../api/accountRecords";
import type { SessionController } from "../../session/SessionController";
import type { PeerRelationship } from "../contacts/contacts";
import type { GroupDetails } from "../groupRecords";

/** The profiles last read in one sign-in, for the first drawing of a screen. */
export class ProfilePreviewCache {
  readonly groups = new Map<string, GroupDetails>();
  readonly peers = new Map<string, PeerRelationship>();
  readonly groupReads = new Map<string, Promise<GroupDetails>>();
  readonly peerReads = new Map<string, Promise<PeerRelationship>>();
  profileRead: Promise<AccountProfile> | undefined;
  #profile: AccountProfile | undefined;

  constructor(readonly scope: string) {}

  get profile(): AccountProfile | undefined {
    return this.#profile;
  }

  /** A read that still runs is older than this profile, so it is not awaited any more. */
  set profile(profile: AccountProfile | undefined) {
    this.#profile = profile;
    this.profileRead = undefined;
  }
}

type Session = Pick<SessionController, "snapshot">;

const caches = new WeakMap<Session, ProfilePreviewCache>();

/** The cache of the session's present sign-in; it begins empty with every new one. */
export function nativeProfilePreview(session: Session): ProfilePreviewCache {
  const { scope, generation } = session.snapshot;
  const name = JSON.stringify([scope?.scopeKey ?? null, generation]);
  const known = caches.get(session);
  if (known?.scope === name) return known;
  const cache = new ProfilePreviewCache(name);
  caches.set(session, cache);
  return cache;
}
