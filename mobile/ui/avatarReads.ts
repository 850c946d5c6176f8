import type { ApiClient } from "../../core/api/contract";

export interface AvatarEntry {
  /** Absent after a failure, which is remembered as well. */
  readonly uri?: string;
  readonly version?: string | undefined;
  readonly recyclingKey?: string;
  expiresAtMs: number;
  /** Only photos of people count: their pictures are kept in memory. */
  readonly memoryBytes?: number;
  readonly cleanup?: () => Promise<void>;
}

export type AvatarApi = Pick<ApiClient, "getAvatar" | "getGroupAvatar" | "getPrivateImageAccess">;

/** Fetches a private picture into a file of the account. */
export type AvatarDownload = (
  url: string,
  fileName: string,
  byteLength: number,
  signal: AbortSignal,
) => Promise<{ readonly uri: string; readonly cleanup: () => Promise<void> }>;

/** How long a photo counts as fresh, in milliseconds. */
export const FRESH_MS = 30_000;

/** Answers the held photo itself when the server has the same version. */
export async function readPersonAvatar(
  api: AvatarApi,
  userId: string,
  signal: AbortSignal,
  held: AvatarEntry | undefined,
  cacheId: number,
): Promise<AvatarEntry> {
  const { version, mimeType, contentBase64 } = await api.getAvatar(userId, signal);
  if (held?.uri && held.version === version) return held;
  const uri = `data:${mimeType};base64,${contentBase64}`;
  return {
    uri,
    version,
    recyclingKey: `${cacheId}:${userId}:${version}`,
    expiresAtMs: Date.now() + FRESH_MS,
    memoryBytes: 2 * uri.length,
  };
}

/** Here too the held photo is the answer while the group still has it. */
export async function readGroupAvatar(
  api: AvatarApi,
  groupId: string,
  instanceId: string | undefined,
  signal: AbortSignal,
  held: AvatarEntry | undefined,
  download: AvatarDownload,
): Promise<AvatarEntry | undefined> {
  const photo = await api.getGroupAvatar(groupId, signal);
  if (signal.aborted) return undefined;
  if (photo.instanceId !== instanceId) throw new Error("群头像来自其他实例。");
  const version = photo.mediaId;
  if (held?.uri && held.version === version) return held;
  const access = await api.getPrivateImageAccess(photo.mediaId, "thumbnail", signal);
  if (signal.aborted) return undefined;
  const { byteLength } = photo.thumbnail;
  const file = await download(access.url, "group-avatar.webp", byteLength, signal);
  return { ...file, version, expiresAtMs: Date.now() + FRESH_MS };
}
