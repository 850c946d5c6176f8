/*
 * Reads and writes the list of recent servers as one JSON file in the document directory, and
 * tells from the session's state whether servers may be picked. Both directions validate through
 * parseRecentServers, but reading filters out plain http entries where writing applies the
 * caller's options directly.
 */
import type { EndpointOptions } from "../../../core/kernel/instance";
import { parseRecentServers, type RecentServer } from "../../../core/kernel/recentServers";
import type { SessionPhase } from "../../../core/session/state/SessionSnapshot";
import type { FilesDoor } from "../../../platform/doors";

const MAX_SIZE = 16_384;

type ServerFiles = Pick<FilesDoor, "documentDirectory" | "info" | "readText" | "writeText">;

export async function readNativeRecentServers(
  files: ServerFiles,
  { allowInsecureHttp = false }: EndpointOptions,
): Promise<RecentServer[]> {
  const path = recentServersPath(files);
  const info = await files.info(path);
  if (!info) return [];
  // Checked before reading, so an oversized file is never brought into memory.
  if (info.isDirectory || info.size > MAX_SIZE) throw new Error("最近服务器记录无法读取。");
  let servers: RecentServer[];
  try {
    const text = (await files.readText(path)) ?? "";
    if (text.length > MAX_SIZE) throw new Error("Too long");
    // Plain http is allowed while parsing so that one such entry doesn't make the whole list
    // unreadable; the filter below drops it if need be.
    servers = parseRecentServers(JSON.parse(text), { allowInsecureHttp: true });
  } catch {
    throw new Error("最近服务器记录无法读取，请重新检测服务器。");
  }
  // A build for plain http may have left entries that this one can't enter.
  return servers.filter(
    (server) => allowInsecureHttp || server.serverOrigin.startsWith("https://"),
  );
}

export async function writeNativeRecentServers(
  files: ServerFiles,
  servers: readonly RecentServer[],
  options: EndpointOptions,
): Promise<void> {
  const document = { schemaVersion: 1, servers };
  // Runs before the file is touched, so a list that fails validation leaves the old one in place.
  const checked = { schemaVersion: 1, servers: parseRecentServers(document, options) };
  await files.writeText(recentServersPath(files), JSON.stringify(checked));
}

function recentServersPath({ documentDirectory }: ServerFiles): string {
  // The file name is simply appended, so the closing slash is required.
  if (!documentDirectory?.startsWith("file://") || !documentDirectory.endsWith("/")) {
    throw new Error("最近服务器目录不可用。");
  }
  return `${documentDirectory}recent-servers-v1.json`;
}

/** Whether a person may choose, remove or look for servers now. */
export function nativeServerPickerAvailable(shell: {
  readonly hasSelectedServer: boolean;
  readonly hasUser: boolean;
  readonly busy: boolean;
  readonly phase: SessionPhase | undefined;
}): boolean {
  return !shell.hasSelectedServer && !shell.hasUser && !shell.busy && !isLeaving(shell.phase);
}

/** The messaging client has not been released yet. */
export function isLeaving(phase: SessionPhase | undefined): boolean {
  return phase === "cleanup-failed" || phase === "logging-out";
}
