import { expect, it } from "vitest";
import {
  type NoticeEntry,
  type NoticeTone,
  visibleNotice,
  withNotice,
  withoutNotice,
} from "./noticeList";

const notice = (id: string, tone: NoticeTone): NoticeEntry => ({
  id,
  tone,
  message: id,
  dismiss: () => undefined,
  shown: () => undefined,
});

it("shows the newest error before any other notice, and what is left after it", () => {
  let notices: readonly NoticeEntry[] = [];
  const shown: (string | undefined)[] = [];
  const after = (next: readonly NoticeEntry[]) => {
    notices = next;
    shown.push(visibleNotice(notices)?.id);
  };
  after(withNotice(notices, notice("old error", "error")));
  after(withNotice(notices, notice("error", "error")));
  after(withNotice(notices, notice("saved", "success")));
  after(withNotice(notices, notice("old error", "error")));
  after(withoutNotice(notices, "old error"));
  after(withoutNotice(notices, "error"));
  after(withoutNotice(notices, "saved"));
  expect(shown).toEqual(["old error", "error", "error", "old error", "error", "saved", undefined]);
  expect(withoutNotice(notices, "unknown")).toBe(notices);
});
