import type { Hub } from "./Hub";
import { changeMedia, isExpired, removeMediaFiles } from "./home/mediaItems";
import { removeUnusedFiles } from "./home/unusedFiles";
import { dropOldReceipts } from "./receipts";

/** At each start: lets go of what has run out, and ends what the last stop interrupted. */
export function tidy(hub: Hub): void {
  const { receipt, session, media } = hub.tables;
  const now = hub.now();
  for (const userID of receipt.firsts()) dropOldReceipts(hub, userID);
  for (const [id, , { expiresAt }] of [...session.entries()]) {
    if (expiresAt <= now) hub.store.drop("session", id);
  }
  for (const [id, , item] of [...media.entries()]) {
    if (item.state === "processing") changeMedia(hub, id, { state: "failed" });
    if (item.state !== "staged" || !isExpired(hub, item)) continue;
    changeMedia(hub, id, { state: "cancelled" });
    void removeMediaFiles(hub, id);
  }
  hub.saveIfPossible();
  hub.blobs.removeUnfinished();
  void removeUnusedFiles(hub);
}
