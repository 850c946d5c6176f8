import type { Hub } from "./Hub";
import { changeMedia, isExpired } from "./home/mediaItems";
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
  for (const [id, , item] of media.having("staged")) {
    // Not cancelled, which would take its files: in newer data than this a message may carry it.
    if (isExpired(hub, item)) changeMedia(hub, id, { state: "failed" });
  }
  hub.saveIfPossible();
  hub.blobs.removeUnfinished();
  void removeUnusedFiles(hub);
}
