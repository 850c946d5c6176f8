import type { Hub } from "./Hub";
import { changeMedia } from "./home/mediaItems";
import { removeUnusedFiles } from "./home/unusedFiles";

/** At each start: lets go of what has run out, and ends what the last stop interrupted. */
export function tidy(hub: Hub): void {
  const { session, media } = hub.tables;
  const now = hub.now();
  for (const [id, , { expiresAt }] of [...session.entries()]) {
    if (expiresAt <= now) hub.store.drop("session", id);
  }
  hub.leftSignIns.takeOver();
  for (const [id] of media.having("processing")) changeMedia(hub, id, { state: "failed" });
  hub.saveIfPossible();
  hub.blobs.removeUnfinished();
  void removeUnusedFiles(hub);
}
