import { expect, it } from "vitest";
import { type Appearance, DEFAULT_APPEARANCE } from "../../core/kernel/appearance";
import { readAppearance, writeAppearance } from "./appearanceFile";

function filesWith(text?: string) {
  let stored = text;
  return {
    documentDirectory: "file:///documents/",
    readText: async () => stored,
    writeText: async (_path: string, next: string) => {
      stored = next;
    },
    stored: () => stored,
  };
}

it("reads what was written; the defaults without a file; a damaged file not at all", async () => {
  expect(await readAppearance(filesWith())).toBe(DEFAULT_APPEARANCE);
  await expect(readAppearance(filesWith("{"))).rejects.toThrow("本机外观偏好无法读取");

  const files = filesWith();
  const chosen: Appearance = { ...DEFAULT_APPEARANCE, theme: "light", wallpaper: "cat-cafe" };
  await writeAppearance(files, chosen);
  expect(files.stored()).toBe(
    '{"theme":"light","messageSize":17,"colorScheme":"sunset-orange","wallpaper":"cat-cafe","wallpaperDimming":40}',
  );
  expect(await readAppearance(files)).toEqual(chosen);
});
