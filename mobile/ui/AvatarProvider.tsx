import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";
import type { ApiClient } from "../../core/api/contract";
import { digest } from "../../platform/digest";
import { MediaCacheScope } from "../chat/media/MediaCacheScope";
import { downloadPrivateToCache } from "../chat/media/privateFiles";
import { avatarCacheDiagnostic } from "../shell/device/deviceGates";
import { AccountAvatarCache } from "./AccountAvatarCache";
import type { AvatarEntry } from "./avatarReads";
import { useLatest } from "./page/useLatest";
import { useStore } from "./page/useStore";

interface AvatarSource {
  readonly cache: AccountAvatarCache | undefined;
  /** Photos may be loaded. */
  readonly enabled: boolean;
  /** Photos may be shown. */
  readonly available: boolean;
  readonly ownAvatarId?: string | undefined;
}

const nothing: AvatarSource = { cache: undefined, enabled: false, available: false };
const AvatarContext = createContext(nothing);

export interface AvatarProviderProps {
  readonly api: ApiClient;
  readonly scopeKey: string;
  readonly generation: number;
  readonly enabled: boolean;
  readonly available?: boolean;
  /** Changes whenever the account's groups do. */
  readonly revision?: number;
  /** Changes whenever a contact does. */
  readonly contactsRevision?: number;
  /** The server has photos of groups. */
  readonly groups?: boolean;
  readonly instanceId?: string | undefined;
  /** The person's own photo shows and loads whatever `enabled` and `available` say. */
  readonly ownAvatarId?: string | undefined;
  readonly children?: ReactNode;
}

/** Keeps the photos of one login for all avatars below. */
export function AvatarProvider({
  api,
  scopeKey,
  generation,
  enabled,
  available = enabled,
  revision = 0,
  contactsRevision = 0,
  groups = false,
  instanceId,
  ownAvatarId,
  children,
}: AvatarProviderProps) {
  const owner = useMemo(
    () => ({ api, scopeKey, generation, groups, instanceId }),
    [api, scopeKey, generation, groups, instanceId],
  );
  const revisions = useLatest({ groupRevision: revision, contactsRevision });
  const [made, setMade] = useState<{ owner: object; cache: AccountAvatarCache }>();
  useEffect(() => {
    const scope = new MediaCacheScope(owner.scopeKey, digest.sha256Hex);
    const cache = new AccountAvatarCache(
      owner.api,
      {
        groups: owner.groups,
        instanceId: owner.instanceId,
        ...revisions.current,
      },
      {
        diagnose: avatarCacheDiagnostic,
        download: (...request) => downloadPrivateToCache(...request, scope),
      },
    );
    setMade({ owner, cache });
    return () => cache.close();
  }, [owner, revisions]);

  // The cache of a former login is never offered, not even for one drawing.
  const cache = made?.owner === owner ? made.cache : undefined;
  useLayoutEffect(() => {
    cache?.invalidateGroups(revision);
  }, [cache, revision]);
  useLayoutEffect(() => {
    cache?.invalidatePeople(contactsRevision);
  }, [cache, contactsRevision]);

  const source = useMemo(
    () => ({ cache, enabled, available, ownAvatarId }),
    [cache, enabled, available, ownAvatarId],
  );
  return <AvatarContext value={source}>{children}</AvatarContext>;
}

/**
 * The photo of a user id or a `groupKey`, loaded when needed. `readEnabled` is false for an avatar
 * off the screen: it neither loads nor listens.
 */
export function usePrivateAvatar(
  key: string | undefined,
  enabled = true,
  version?: string,
  refresh = false,
  readEnabled = enabled,
): AvatarEntry | undefined {
  const isGroup = key?.startsWith("group:") ?? false;
  const source = useContext(AvatarContext);
  const { cache } = source;
  const isOwn = !isGroup && key !== undefined && key === source.ownAvatarId;
  const visible = enabled && (isOwn || source.available);
  const mayLoad = enabled && readEnabled && (isOwn || source.enabled);

  const listens = visible && readEnabled;
  const photo = useMemo(
    () =>
      cache && key !== undefined && listens
        ? { subscribe: (listener: () => void) => cache.subscribe(key, listener) }
        : undefined,
    [cache, key, listens],
  );
  const entry = useStore(photo, () => (key === undefined ? undefined : cache?.peek(key)));

  useEffect(() => {
    if (mayLoad && key !== undefined) cache?.load(key, version, refresh);
  }, [cache, mayLoad, key, version, refresh]);
  return visible ? entry : undefined;
}
