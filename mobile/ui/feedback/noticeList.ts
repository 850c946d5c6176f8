export type NoticeTone = "info" | "success" | "error";

export interface NoticeEntry {
  readonly id: string;
  readonly message: string;
  readonly tone: NoticeTone;
  readonly dismiss: () => void;
  /** Called whenever it shows: its time begins when it is seen, not while another one covers it. */
  readonly shown: () => void;
}

export const withNotice = (
  notices: readonly NoticeEntry[],
  entry: NoticeEntry,
): readonly NoticeEntry[] => [...notices.filter(({ id }) => id !== entry.id), entry];

export const withoutNotice = (
  notices: readonly NoticeEntry[],
  id: string,
): readonly NoticeEntry[] =>
  notices.some((notice) => notice.id === id)
    ? notices.filter((notice) => notice.id !== id)
    : notices;

/** One notice shows at a time: the newest error, else the newest of all. */
export const visibleNotice = (notices: readonly NoticeEntry[]): NoticeEntry | undefined =>
  notices.findLast(({ tone }) => tone === "error") ?? notices.at(-1);
