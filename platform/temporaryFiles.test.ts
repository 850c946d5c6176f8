import { expect, it, vi } from "vitest";
import { clearChosenFiles, clearTemporaryFiles } from "./temporaryFiles";

const cache = vi.hoisted(() => new Set(["velmar-copy", "chosen-film", "ImagePicker"]));
vi.mock("expo-file-system/legacy", () => ({
  cacheDirectory: "cache/",
  readDirectoryAsync: async () => [...cache],
  deleteAsync: async (path: string) => void cache.delete(path.replace("cache/", "")),
}));

it("what somebody chose to send waits for the next sign-in, but not for the next start of the app", async () => {
  await clearTemporaryFiles();
  expect([...cache]).toEqual(["chosen-film", "ImagePicker"]);
  await clearChosenFiles();
  expect([...cache]).toEqual(["ImagePicker"]);
});
