import { Platform } from "react-native";
import { deviceFacts } from "../../../platform/deviceFacts";
import { links } from "../../../platform/links";
import { nativeModule } from "../../../platform/nativeModule";
import {
  type AppStoreIdentity,
  appStoreProductPage,
  availableStoreVersion as newerVersion,
  UNKNOWN_LISTING,
} from "./appStoreCatalog";

/** The ids of the builds that Google Play delivers, with commas between them; any other comes without a store. */
const playApplications = process.env.EXPO_PUBLIC_PLAY_APPLICATION_IDS?.split(",") ?? [];
const PLAY_WEB_ORIGIN = "https://play.google.com";
const APP_STORE_LOOKUP_ORIGIN = "https://itunes.apple.com";
/** Set in builds for the App Store only. */
const appStore: AppStoreIdentity = {
  appId: Number(process.env.EXPO_PUBLIC_APP_STORE_ID || 0),
  bundleId: process.env.EXPO_PUBLIC_APP_STORE_BUNDLE_ID || "",
  webOrigin: "https://apps.apple.com",
};

export type UpdateStore = "Google Play" | "App Store";

/** The store that this build is updated from; absent for all others. */
export const updateStore = findStore();

function findStore(): UpdateStore | undefined {
  if (Platform.OS === "ios") return appStore.appId > 0 ? "App Store" : undefined;
  const isPlayBuild = playApplications.includes(deviceFacts.applicationId);
  return Platform.OS === "android" && isPlayBuild ? "Google Play" : undefined;
}

let productPage: string | undefined;

/** Asks the store; undefined when this is the newest version. */
export async function availableStoreVersion(signal: AbortSignal): Promise<string | undefined> {
  if (updateStore === "Google Play") return availablePlayBuild();
  if (updateStore !== "App Store" || !deviceFacts.version) {
    throw new Error("Missing store identity");
  }
  const storefront = nativeModule<{ countryAsync: () => Promise<unknown> }>("VelmarStorefront");
  const country = await storefront?.countryAsync();
  if (typeof country !== "string" || !/^[A-Z]{2}$/.test(country)) {
    throw new Error("App Store region unavailable");
  }
  const catalog = await fetchAppStoreCatalog(country, signal);
  const system = String(Platform.Version);
  const version = newerVersion(catalog, appStore, deviceFacts.version, system);
  if (version === UNKNOWN_LISTING) throw new Error("App Store listing unavailable");
  if (version !== undefined) productPage = appStoreProductPage(catalog, appStore);
  return version;
}

async function availablePlayBuild(): Promise<string | undefined> {
  const updates = nativeModule<{ availableBuild: () => Promise<unknown> }>("VelmarPlayUpdate");
  const build = await updates?.availableBuild();
  if (!Number.isSafeInteger(build) || Number(build) < 0) {
    throw new Error("Invalid Google Play build");
  }
  return build === 0 ? undefined : String(build);
}

async function fetchAppStoreCatalog(country: string, signal: AbortSignal): Promise<unknown> {
  const query = new URLSearchParams({
    id: String(appStore.appId),
    country,
    _: String(Date.now()),
  });
  const answer = await fetch(`${APP_STORE_LOOKUP_ORIGIN}/lookup?${query}`, {
    signal,
    credentials: "omit",
    cache: "no-store",
  });
  if (!answer.ok) throw new Error("App Store lookup failed");
  return answer.json();
}

/** Opens the app's page in the store, or on the web where the store does not open. */
export async function openUpdateStore(): Promise<void> {
  if (updateStore === "App Store" && productPage) {
    await openFirst(productPage.replace(/^https:/, "itms-apps:"), productPage);
    return;
  }
  if (updateStore !== "Google Play") throw new Error("Missing store identity");
  const id = encodeURIComponent(deviceFacts.applicationId);
  await openFirst(`market://details?id=${id}`, `${PLAY_WEB_ORIGIN}/store/apps/details?id=${id}`);
}

const openFirst = (app: string, web: string) => links.open(app).catch(() => links.open(web));
