import type { LocalizedText } from "../../../../core/i18n/localize";
import { bilingual } from "../../../../core/i18n/localizedText";
import { CoreError } from "../../../../core/kernel/CoreError";
import type { DraftWork } from "./DraftWork";
import { isGone, mediaCalls, storedResource } from "./mediaResource";

export const NO_FAILURE = { error: undefined, failure: undefined };

/** Asks the server what became of an upload whose answer was lost. */
export async function inspectDraft(
  work: DraftWork,
  notify: (notice: LocalizedText) => void,
): Promise<void> {
  const { store, signal } = work;
  const draft = store.getSnapshot();
  if (draft?.mediaId === undefined) return;
  const { clientUploadId, selection, mediaId } = draft;
  const { inspect } = mediaCalls(work.page.api, selection.kind);
  const record = await inspect(mediaId, signal).catch((failure: unknown) => {
    if (isGone(failure)) return { state: "failed" as const };
    throw failure;
  });
  work.assertCurrent();
  switch (record.state) {
    case "staged":
    case "retained":
      store.update(clientUploadId, {
        ...NO_FAILURE,
        resource: storedResource(work, selection.kind, record),
        retained: record.state === "retained",
        phase: "ready",
        progress: 100,
      });
      break;
    case "prepared":
      store.update(clientUploadId, { ...NO_FAILURE, phase: "selected" });
      break;
    case "processing":
      notify(
        bilingual(
          "仍在处理，请稍后重新加载。",
          "Processing. Check the current result again shortly.",
        ),
      );
      break;
    default:
      store.update(clientUploadId, { ...NO_FAILURE, phase: "retryable", progress: undefined });
  }
}

/** Drops the active draft. Those behind it wait until the person says what becomes of them. */
export async function cancelDraft(work: DraftWork): Promise<void> {
  const { store, device, assertCurrent } = work;
  const draft = store.getSnapshot();
  if (!draft) return;
  if (draft.mediaId !== undefined && !draft.retained) {
    await cancelMedia(work, draft.selection.kind, draft.mediaId);
  }
  assertCurrent();
  if (store.getSnapshot()?.clientUploadId !== draft.clientUploadId) return;
  device.disposeSelection(draft.selection);
  store.complete(draft.clientUploadId);
  const next = store.getSnapshot();
  if (next) store.update(next.clientUploadId, { waits: true });
}

async function cancelMedia(work: DraftWork, kind: string, mediaId: string): Promise<void> {
  const { cancel, inspect } = mediaCalls(work.page.api, kind);
  try {
    await cancel(mediaId, work.signal);
  } catch (refusal) {
    if (isGone(refusal)) return;
    const mayBeKept =
      refusal instanceof CoreError &&
      refusal.status === 409 &&
      refusal.serverCode === "MEDIA_RETAINED";
    if (!mayBeKept) throw refusal;
    work.assertCurrent();
    const record = await inspect(mediaId, work.signal);
    if (record.state !== "retained") throw refusal;
    // Only media of this very chat may stay behind unsent.
    storedResource(work, kind, record);
  }
}
