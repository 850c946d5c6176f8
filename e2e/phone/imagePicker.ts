import { randomUUID } from "node:crypto";
import { statSync } from "node:fs";
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { pathToFileURL } from "node:url";
import type { Outside } from "./expoModules";

/** The system's camera is an app of its own. The person takes a photo by writing it into the file that is shared. */
export function imagePicker(folder: string, { saved, shared, camera, turn, visit }: Outside) {
  const directory = join(folder, "cache/ImagePicker");
  const newFile = () => join(directory, `${randomUUID()}.jpeg`);
  /** The package hands out a copy of its own. */
  const answer = async (picture: Buffer, fileName: string) => {
    await mkdir(directory, { recursive: true });
    const copy = newFile();
    await writeFile(copy, picture);
    const uri = pathToFileURL(copy).href;
    return { canceled: false, assets: [{ type: "image", uri, fileName, mimeType: "image/jpeg" }] };
  };
  return {
    ...camera.calls("Camera", turn),
    async launchCameraAsync() {
      await mkdir(directory, { recursive: true });
      const file = newFile();
      await writeFile(file, "");
      shared.push(file);
      do await visit();
      while (statSync(file).size === 0);
      const taken = await answer(await readFile(file), basename(file));
      await rm(file);
      return taken;
    },
    /** The person takes the picture that came last. */
    async launchImageLibraryAsync() {
      await visit();
      return answer([...saved.values()].at(-1) ?? Buffer.alloc(0), "photo.jpg");
    },
  };
}
