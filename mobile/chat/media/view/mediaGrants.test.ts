import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createGalleryForeground } from "./galleryForeground";
import { MediaPreviewGrants, sharedMediaPreviewGrants } from "./MediaPreviewGrants";

beforeEach(() => {
  vi.useFakeTimers();
  vi.setSystemTime(100_000);
});
afterEach(() => vi.useRealTimers());

const grant = (name: string, livesMs = 30_000) => ({
  url: `https://chat.test/${name}`,
  expiresAtMs: Date.now() + livesMs,
});

it("gives an address as long as it lasts for more than a second", () => {
  const grants = new MediaPreviewGrants();
  const given = grant("a", 1001);
  grants.put("a", given, "m1");
  expect(grants.get("a")).toBe(given);
  vi.advanceTimersByTime(1);
  expect(grants.get("a")).toBeUndefined();
  // Gone for good, whatever the clock says later.
  vi.setSystemTime(0);
  expect(grants.get("a")).toBeUndefined();
});

it("forgets the oldest, deleted messages, and only the address that failed", () => {
  const grants = new MediaPreviewGrants();
  for (let index = 0; index < 64; index += 1) grants.put(`${index}`, grant("x"), `m${index}`);
  grants.get("0");
  grants.put("1", grant("y"), "m1");
  grants.put("64", grant("x"), "m64");
  expect(grants.get("0")).toBeUndefined();
  grants.put("65", grant("x"), "m65");
  expect(grants.get("2")).toBeUndefined();
  expect(grants.get("1")).toBeDefined();

  grants.invalidate("1", "https://chat.test/x");
  expect(grants.get("1")).toBeDefined();
  grants.invalidate("1", "https://chat.test/y");
  expect(grants.get("1")).toBeUndefined();

  grants.prune((messageId) => messageId !== "m64");
  expect(grants.get("64")).toBeUndefined();
  expect(grants.get("65")).toBeDefined();
});

it("shares one set for a chat until another sign-in", () => {
  const first = sharedMediaPreviewGrants("anna", "chat 0", "direct");
  expect(sharedMediaPreviewGrants("anna", "chat 0", undefined)).toBe(first);
  for (let chat = 1; chat < 24; chat += 1)
    sharedMediaPreviewGrants("anna", `chat ${chat}`, "direct");
  expect(sharedMediaPreviewGrants("anna", "chat 0", "direct")).toBe(first);
  sharedMediaPreviewGrants("anna", "chat 24", "direct");
  expect(sharedMediaPreviewGrants("anna", "chat 0", "direct")).not.toBe(first);
  const last = sharedMediaPreviewGrants("anna", "chat 24", "direct");
  expect(sharedMediaPreviewGrants("ben", "chat 24", "direct")).not.toBe(last);
});

it("follows the app with one listener for all tiles", () => {
  const listeners = new Set<(isActive: boolean) => void>();
  const watch = createGalleryForeground({
    isActive: () => true,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  });
  const seen: string[] = [];
  const stops = ["a", "b"].map((name) => watch((isActive) => seen.push(`${name} ${isActive}`)));
  expect(listeners.size).toBe(1);
  for (const tell of listeners) tell(false);
  expect(seen).toEqual(["a true", "b true", "a false", "b false"]);
  for (const stop of stops) stop();
  expect(listeners.size).toBe(0);
});
