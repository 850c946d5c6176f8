import { type Appearance, DEFAULT_APPEARANCE, parseAppearance } from "../../core/kernel/appearance";
import type { FilesDoor } from "../../platform/doors";

type AppearanceFiles = Pick<FilesDoor, "documentDirectory" | "readText" | "writeText">;

/** The defaults when nothing was ever saved. */
export async function readAppearance(files: AppearanceFiles): Promise<Appearance> {
  const path = appearancePath(files);
  let stored: unknown;
  try {
    const text = await files.readText(path);
    if (text === undefined) return DEFAULT_APPEARANCE;
    stored = JSON.parse(text);
  } catch {
    throw new Error("本机外观偏好无法读取，请重新选择。");
  }
  return parseAppearance(stored);
}

export async function writeAppearance(
  files: AppearanceFiles,
  appearance: Appearance,
): Promise<void> {
  await files.writeText(appearancePath(files), JSON.stringify(parseAppearance(appearance)));
}

function appearancePath({ documentDirectory }: AppearanceFiles): string {
  if (!documentDirectory) throw new Error("应用偏好目录不可用。");
  return `${documentDirectory}appearance-v1.json`;
}
