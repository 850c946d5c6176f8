import { isPageAppend } from "../../../core/kernel/PageIndex";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import {
  type GroupAdmissionDrafts,
  groupApplicationKey,
  sameGroupApplicationDraft,
} from "../../../core/social/workflows/GroupAdmissionDrafts";

interface Entry {
  readonly application: GroupApplication;
  /** "exact" was read by itself, "page" came with a list, which may be older. */
  readonly source: "exact" | "page";
}

/** The freshest copy of every join request seen, so that an old list never hides a newer answer. */
export class NativeGroupApplicationSnapshots {
  readonly applications = new Map<string, Entry>();
  #changes = 0;

  get revision(): number {
    return this.#changes;
  }

  /** True when the copy was taken. */
  remember(application: GroupApplication, source: Entry["source"] = "exact"): boolean {
    const key = groupApplicationKey(application);
    const kept = this.applications.get(key);
    const candidate: Entry = { application, source };
    if (kept && (fresher(kept, candidate) === kept || sameEntry(kept, candidate))) return false;
    if (kept || source === "exact") this.#changes += 1;
    this.applications.set(key, candidate);
    return true;
  }

  /** True when a kept copy gave way to one of the page. */
  rememberPage(previous: readonly GroupApplication[], rows: readonly GroupApplication[]): boolean {
    if (previous === rows) return false;
    const before = this.#changes;
    const added = isPageAppend(previous, rows) ? rows.slice(previous.length) : rows;
    for (const application of added) this.remember(application, "page");
    return this.#changes !== before;
  }

  /** The copy to show for a row of a list. */
  resolve(application: GroupApplication): GroupApplication {
    const kept = this.applications.get(groupApplicationKey(application));
    if (!kept || kept.application === application) return application;
    return fresher(kept, { application, source: "page" }).application;
  }
}

function fresher(kept: Entry, candidate: Entry): Entry {
  const isKeptOpen = kept.application.status === "pending";
  const isCandidateOpen = candidate.application.status === "pending";
  if (isKeptOpen !== isCandidateOpen) return isCandidateOpen ? kept : candidate;
  const keptAt = kept.application.response?.handledAtMs ?? -1;
  const candidateAt = candidate.application.response?.handledAtMs ?? -1;
  if (keptAt !== candidateAt) return keptAt > candidateAt ? kept : candidate;
  return kept.source === "exact" && candidate.source === "page" ? kept : candidate;
}

function sameEntry(a: Entry, b: Entry): boolean {
  if (a.source !== b.source) return false;
  return (
    a.application === b.application ||
    JSON.stringify(a.application) === JSON.stringify(b.application)
  );
}

const snapshots = new WeakMap<GroupAdmissionDrafts, NativeGroupApplicationSnapshots>();

export function nativeGroupApplicationSnapshots(
  drafts: GroupAdmissionDrafts,
): NativeGroupApplicationSnapshots {
  let known = snapshots.get(drafts);
  if (!known) {
    known = new NativeGroupApplicationSnapshots();
    snapshots.set(drafts, known);
  }
  return known;
}

/** The copy that the screen of one request shows. `review` is the request it was opened for. */
export function nativeGroupApplicationPresentation(
  known: NativeGroupApplicationSnapshots,
  review: GroupApplication | undefined,
  application: GroupApplication | undefined,
): GroupApplication | undefined {
  if (!review) return undefined;
  const isSame = application && sameGroupApplicationDraft(review, application);
  return known.resolve(isSame ? application : review);
}
