/** What identifies the app in the App Store. */
export interface AppStoreIdentity {
  readonly appId: number;
  readonly bundleId: string;
  /** The web origin of the store's product pages. */
  readonly webOrigin: string;
}

export const UNKNOWN_LISTING = Symbol("unknown listing");

type Listing = Readonly<Record<string, unknown>>;

/** A newer version that runs on this system; undefined when there is none. */
export function availableStoreVersion(
  catalog: unknown,
  identity: AppStoreIdentity,
  installed: string,
  system: string,
): string | undefined | typeof UNKNOWN_LISTING {
  const own = parseVersion(installed);
  const running = parseVersion(system);
  for (const { version, minimumOsVersion } of listingsOf(catalog, identity)) {
    const offered = parseVersion(version);
    const needed = parseVersion(minimumOsVersion);
    if (!own || !running || !offered || !needed) continue;
    const isNewer = compareVersions(offered, own) > 0 && compareVersions(running, needed) >= 0;
    return isNewer ? String(version) : undefined;
  }
  return UNKNOWN_LISTING;
}

/** The store's own address of the app, when the catalog names a believable one. */
export function appStoreProductPage(catalog: unknown, identity: AppStoreIdentity): string {
  const { appId, webOrigin } = identity;
  for (const { trackViewUrl } of listingsOf(catalog, identity)) {
    const url = parseUrl(trackViewUrl);
    const isOwn =
      url?.origin === webOrigin &&
      !url.username &&
      !url.password &&
      url.pathname.endsWith(`/id${appId}`);
    if (isOwn) return url.href;
  }
  return `${webOrigin}/app/id${appId}`;
}

function listingsOf(catalog: unknown, { appId, bundleId }: AppStoreIdentity): Listing[] {
  const results = isRecord(catalog) ? catalog.results : undefined;
  if (!Array.isArray(results)) return [];
  return results
    .filter(isRecord)
    .filter((result) => result.trackId === appId && result.bundleId === bundleId);
}

function parseUrl(text: unknown): URL | undefined {
  try {
    return new URL(String(text));
  } catch {
    return undefined;
  }
}

const isRecord = (value: unknown): value is Listing => typeof value === "object" && value !== null;

function parseVersion(version: unknown): number[] | undefined {
  const isVersion = typeof version === "string" && /^\d{1,6}(\.\d{1,6}){0,2}$/.test(version);
  return isVersion ? version.split(".").map(Number) : undefined;
}

function compareVersions(a: readonly number[], b: readonly number[]): number {
  const differences = [0, 1, 2].map((place) => (a[place] ?? 0) - (b[place] ?? 0));
  return differences.find((difference) => difference !== 0) ?? 0;
}
