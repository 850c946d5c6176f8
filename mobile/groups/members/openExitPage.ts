import type { GroupExitState } from "../../../core/session/state/groupReceipts";

export type OpenGroupExit = Exclude<GroupExitState, { readonly state: "idle" }> & {
  readonly state: "pending" | "uncertain" | "unconfirmed";
};

export interface OpenExitPage {
  /** From 0. */
  readonly page: number;
  readonly pages: number;
  readonly count: number;
  readonly records: readonly OpenGroupExit[];
}

const PAGE = 20;

/** The requests whose outcome is open, a page of them; the last page when the wanted one is no more. */
export function openExitPage(states: readonly GroupExitState[], wanted: number): OpenExitPage {
  const open = states.filter(isOpen);
  const pages = Math.max(1, Math.ceil(open.length / PAGE));
  const page = Math.min(wanted, pages - 1);
  return { page, pages, count: open.length, records: open.slice(page * PAGE, (page + 1) * PAGE) };
}

function isOpen(record: GroupExitState): record is OpenGroupExit {
  return record.state !== "idle" && record.state !== "confirmed";
}
