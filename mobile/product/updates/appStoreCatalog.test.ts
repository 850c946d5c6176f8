import { describe, expect, it } from "vitest";
import { appStoreProductPage, availableStoreVersion, UNKNOWN_LISTING } from "./appStoreCatalog";

const identity = { appId: 7, bundleId: "chat.test", webOrigin: "https://apps.test" };
const listing = {
  trackId: 7,
  bundleId: "chat.test",
  version: "1.10",
  minimumOsVersion: "16.0",
  trackViewUrl: "https://apps.test/us/app/chat/id7?mt=8",
};
const catalog = (...results: object[]) => ({ results });

describe("App Store catalog", () => {
  it.each([
    ["a newer version", catalog(listing), "1.9.9", "16", "1.10"],
    ["the same version", catalog(listing), "1.10.0", "17", undefined],
    ["a version for newer systems", catalog(listing), "1.9", "15.8", undefined],
    ["another app first", catalog({ ...listing, trackId: 8 }, listing), "1.9", "16", "1.10"],
    [
      "an unreadable version",
      catalog({ ...listing, version: "1.x" }),
      "1.9",
      "16",
      UNKNOWN_LISTING,
    ],
    ["no catalog", null, "1.9", "16", UNKNOWN_LISTING],
  ])("reads %s", (_, value, installed, system, version) => {
    expect(availableStoreVersion(value, identity, installed, system)).toBe(version);
  });

  it("takes only an address of the store itself", () => {
    const other = { ...listing, trackViewUrl: "https://apps.test.example/app/id7" };
    expect(appStoreProductPage(catalog(other, listing), identity)).toBe(listing.trackViewUrl);
    expect(appStoreProductPage(catalog(other), identity)).toBe("https://apps.test/app/id7");
  });
});
