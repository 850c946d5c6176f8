import { setPriority } from "node:os";
import type { RecordingJob } from "./RecordingReader";
import { openRecording } from "./recordings";

/** What `RecordingReader` starts: opens one file after another until the server is gone. */

/** A film with the largest picture allowed takes a third of this. */
const MAX_MEMORY_BYTES = 1024 ** 3;

// People who write must not wait for a film.
setPriority(10);

// The bytes of a film can ask for a far larger picture than its header says.
setInterval(() => {
  if (process.memoryUsage.rss() > MAX_MEMORY_BYTES) process.exit(1);
}, 50);

process.on("message", async (job: RecordingJob) => {
  try {
    process.send?.({ result: await openRecording(job) });
  } catch (error) {
    process.send?.({ failure: String(error) });
  }
});
process.once("disconnect", () => process.exit());
process.send?.("ready");
