import { randomUUID } from "node:crypto";
import { statSync } from "node:fs";
import { copyFile, mkdir, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { pathToFileURL } from "node:url";
import type { Outside } from "./expoModules";

/** The system's camera is an app of its own. The person takes a photo by writing it into the file that is shared. */
export function imagePicker(folder: string, { shared, visit }: Outside) {
  const directory = join(folder, "cache/ImagePicker");
  const newFile = () => join(directory, `${randomUUID()}.jpeg`);
  return {
    getCameraPermissionsAsync: async () => ({ granted: true, canAskAgain: true }),
    async launchCameraAsync() {
      await mkdir(directory, { recursive: true });
      const file = newFile();
      await writeFile(file, "");
      shared.push(file);
      do await visit();
      while (statSync(file).size === 0);
      const copy = newFile();
      await copyFile(file, copy);
      await rm(file);
      const uri = pathToFileURL(copy).href;
      const asset = { type: "image", uri, fileName: basename(file), mimeType: "image/jpeg" };
      return { canceled: false, assets: [asset] };
    },
  };
}
