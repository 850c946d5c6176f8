import type { AccountProfile } from "../../api/accountRecords";
import type { ApiClient } from "../../api/contract";
import { CoreError } from "../../kernel/CoreError";
import type { SessionController } from "../../session/SessionController";
import type { PeerRelationship } from "../contacts/contacts";
import type { GroupDetails } from "../groupRecords";
import { nativeProfilePreview } from "./ProfilePreviewCache";

type Session = Pick<SessionController, "snapshot">;

const MAX_PREVIEWS = 80;

export function rememberGroupProfile(session: Session, details: GroupDetails): void {
  remember(nativeProfilePreview(session).groups, details.id, details);
}

export function rememberPeerProfile(
  session: Session,
  userId: string,
  relationship: PeerRelationship,
): void {
  remember(nativeProfilePreview(session).peers, userId, relationship);
}

/** The entry that came first goes first, however often it was renewed. */
function remember<Value>(entries: Map<string, Value>, key: string, value: Value): void {
  const [oldest] = entries.keys();
  if (oldest !== undefined && entries.size >= MAX_PREVIEWS && !entries.has(key)) {
    entries.delete(oldest);
  }
  entries.set(key, value);
}

/** Reads a group's details; callers that ask for the same state of the group share one read. */
export function readNativeGroupProfile(
  session: Pick<SessionController, "snapshot" | "getGroupDetails">,
  groupId: string,
): Promise<GroupDetails> {
  const cache = nativeProfilePreview(session);
  return shareRead({
    reads: cache.groupReads,
    key: groupId,
    revision: () => revisionText(session, "groupsRevision"),
    read: () => session.getGroupDetails(groupId),
    isCurrent: () => nativeProfilePreview(session) === cache,
    changed: "群资料已变化，请重新读取。",
    store: (details) => rememberGroupProfile(session, details),
  });
}

export function readNativePeerProfile(
  api: Pick<ApiClient, "getPeerRelationship">,
  session: Session,
  userId: string,
): Promise<PeerRelationship> {
  const cache = nativeProfilePreview(session);
  return shareRead({
    reads: cache.peerReads,
    key: userId,
    revision: () => revisionText(session, "contactsRevision"),
    read: () => api.getPeerRelationship(userId),
    isCurrent: () => nativeProfilePreview(session) === cache,
    changed: "关系资料已变化，请重新读取。",
    store: (relationship) => rememberPeerProfile(session, userId, relationship),
  });
}

function revisionText(
  { snapshot }: Session,
  counter: "groupsRevision" | "contactsRevision",
): string {
  return `${snapshot[counter]}:${snapshot.recoveryRevision}`;
}

interface SharedRead<Value> {
  readonly reads: Map<string, Promise<Value>>;
  readonly key: string;
  readonly revision: () => string;
  readonly read: () => Promise<Value>;
  readonly isCurrent: () => boolean;
  /** The text for a read that a change has overtaken. */
  readonly changed: string;
  readonly store: (value: Value) => void;
}

function shareRead<Value>(options: SharedRead<Value>): Promise<Value> {
  const { reads, revision, read, isCurrent, changed, store } = options;
  const begun = revision();
  const key = `${options.key}:${begun}`;
  const running = reads.get(key);
  if (running) return running;
  const started = read().then((value) => {
    if (!isCurrent()) throw stale("资料读取已失效。");
    if (revision() !== begun) throw stale(changed);
    store(value);
    return value;
  });
  reads.set(key, started);
  const forget = () => {
    if (reads.get(key) === started) reads.delete(key);
  };
  started.then(forget, forget);
  return started;
}

export function readNativeAccountProfile(
  api: Pick<ApiClient, "getAccountProfile">,
  session: Session,
): Promise<AccountProfile> {
  const cache = nativeProfilePreview(session);
  if (cache.profileRead) return cache.profileRead;
  const started = api.getAccountProfile().then((profile) => {
    if (nativeProfilePreview(session) !== cache) throw stale("资料读取已失效。");
    // The user saved the profile meanwhile, so the answer is older than what is known.
    if (cache.profileRead !== started) return cache.profile ?? profile;
    cache.profile = profile;
    return profile;
  });
  cache.profileRead = started;
  const forget = () => {
    if (cache.profileRead === started) cache.profileRead = undefined;
  };
  started.then(forget, forget);
  return started;
}

function stale(message: string): CoreError {
  return new CoreError("STALE_SESSION", message);
}
