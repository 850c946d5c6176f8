import { readFile, writeFile } from "node:fs/promises";
import { setPriority } from "node:os";
import { join } from "node:path";
import type { MediaAnswer, MediaJob, MediaTask } from "./MediaReader";
import { animationPreview, folderIcon, imageRenditions, profilePhoto } from "./renditions";

/** What `MediaReader` starts: opens one file after another until the server is gone. */

/** The largest film or photo allowed takes two thirds of this. */
const MAX_MEMORY_BYTES = 1024 ** 3;

/** What a task has made, by the name of its variant, and what there is to say about it. */
export interface MadeMedia {
  files: Record<string, Uint8Array>;
  facts: object;
}

export type MediaWork = (bytes: Uint8Array, contentType: string) => Promise<MadeMedia>;

/** Decoders take a while to load, which a photo need not wait for, and are not made for every system. */
const recordings = () =>
  import("./recordings").catch((error) => {
    const failure = new Error(`Films and sound can't be opened on this machine: ${error}`);
    throw Object.assign(failure, { code: "ENOTSUP" });
  });

const tasks: Record<MediaTask, MediaWork> = {
  image: imageRenditions,
  gif: animationPreview,
  profilePhoto,
  folderIcon,
  film: async (...file) => (await recordings()).readFilm(...file),
  voice: async (...file) => (await recordings()).readVoice(...file),
  filmCopy: async (...file) => (await recordings()).copyFilm(...file),
  voiceCopy: async (...file) => (await recordings()).copyVoice(...file),
};

async function run({ task, folder, contentType = "" }: MediaJob): Promise<object> {
  const { files, facts } = await tasks[task](await readFile(join(folder, "original")), contentType);
  for (const [variant, bytes] of Object.entries(files)) {
    await writeFile(join(folder, variant), bytes, { mode: 0o600 });
  }
  return facts;
}

// People who write must not wait for a film.
setPriority(5);
// Where memory runs out, the system ends this process and not the server.
writeFile("/proc/self/oom_score_adj", "1000").catch(() => {
  // Other systems have no such file.
});

// A small file can ask for far more than it says.
setInterval(() => {
  if (process.memoryUsage.rss() > MAX_MEMORY_BYTES) process.exit(1);
}, 50);

process.on("message", async (job: MediaJob) => {
  const outcome = await run(job).then(
    (facts) => ({ facts }),
    (error) => ({ failure: String(error), code: error.code }),
  );
  const isSpent = process.memoryUsage.rss() > MAX_MEMORY_BYTES / 3;
  process.send?.({ ...outcome, isSpent } satisfies MediaAnswer);
});
process.once("disconnect", () => process.exit());
process.send?.("ready");
