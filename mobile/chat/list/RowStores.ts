import { ChatRowHighlights } from "../../ui/lists/ChatRowHighlights";
import { createChatViewValue, VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import type { ChatPage } from "../state/ChatPage";
import { type ChatCellSource, createChatCellSource } from "../state/chatCellSource";
import { NO_IDS, NOTHING_SELECTED } from "../state/chatState";
import { type ChatTimeline, createChatTimeline, type SameLayout } from "../state/chatTimeline";
import { sameReceiptLayout } from "../state/receiptLayout";
import {
  type ChatItem,
  type ChatTimelineRow,
  chatCellKey,
  chatCellType,
  isMessageRow,
} from "../state/rowKinds";
import { COVERED_STICKY_DATE } from "./ChatDayBadge";
import { stickyDateCoversNotice } from "./chatCalendar";

const sameLayout: SameLayout = (before, after) =>
  isMessageRow(before) && isMessageRow(after) && sameReceiptLayout(before, after);

interface ShownRow {
  readonly item: ChatTimelineRow;
  readonly index: number;
}

/** The rows of one open chat, and the small stores through which each row follows what concerns it. */
export class RowStores {
  source: ChatCellSource = createChatCellSource();
  readonly highlights = new ChatRowHighlights({ selected: NOTHING_SELECTED, deleting: NO_IDS });
  readonly busy = createChatViewValue(false);
  /** Rows on the screen: only they load pictures of people and move GIFs. */
  readonly visible = new VisibleKeyStore();
  /** The index of the row at the top of the screen, once known. */
  readonly firstVisible = createChatViewValue<number | undefined>(undefined);
  /** The one day badge that is hidden. */
  readonly hiddenDay = new VisibleKeyStore();
  timeline: ChatTimeline;

  readonly #page: ChatPage;
  #update = createChatTimeline(sameLayout);
  #calendarRevision = 0;
  #pinnedIndex = -1;
  #reported: readonly ShownRow[] = [];

  constructor(page: ChatPage) {
    this.#page = page;
    this.timeline = this.#update([]);
  }

  /**
   * Called while drawing: the rows that are drawn next are those of this timeline. With another calendar
   * revision they are made anew, as their days may be called otherwise now.
   */
  update(messages: readonly ChatItem[], calendarRevision: number): ChatTimeline {
    if (calendarRevision !== this.#calendarRevision) {
      this.#calendarRevision = calendarRevision;
      this.#update = createChatTimeline(sameLayout);
      this.source = createChatCellSource();
    }
    this.timeline = this.#update(messages);
    return this.timeline;
  }

  readonly keyOf = (row: ChatTimelineRow): string =>
    chatCellKey(row, this.#page.ownUserId, this.#page.memory.media);

  readonly typeOf = (row: ChatTimelineRow): string => chatCellType(row, this.#page.ownUserId);

  readonly onPinnedIndex = (index: number): void => {
    this.#pinnedIndex = index;
    this.updateStickyDay();
  };

  /** Of the badge at the top and the same day in the list, shows one; neither may cover a notice. */
  updateStickyDay(scrollOffset?: number): void {
    const { list } = this.#page;
    const { rows, friendNoticeIndices } = this.timeline;
    const day = rows[this.#pinnedIndex];
    if (this.#page.getSnapshot().fittingHeight > 0 || day?.kind !== "day" || !list) {
      this.hiddenDay.update([]);
      return;
    }
    const badge = friendNoticeIndices.length > 0 ? list.layout(this.#pinnedIndex) : undefined;
    const offset = (scrollOffset ?? list.scrollOffset()) - list.firstItemOffset();
    const coversNotice =
      badge !== undefined &&
      stickyDateCoversNotice(
        { y: this.#page.readingLine, height: badge.height },
        offset,
        friendNoticeIndices,
        list.layout,
      );
    this.hiddenDay.update([coversNotice ? COVERED_STICKY_DATE : day.clientMsgId]);
  }

  readonly trackVisibleRows = (reported: readonly ShownRow[]): void => {
    this.#reported = reported;
    this.updateVisible();
  };

  /** The list looks where rows are when it scrolls. One that fits never does, and shows them all. */
  updateVisible(): void {
    const fits = this.#page.getSnapshot().fittingHeight > 0;
    const shown = fits
      ? this.timeline.rows.map((item, index) => ({ item, index }))
      : this.#reported;
    if (shown.length > 0) this.firstVisible.set(Math.min(...shown.map(({ index }) => index)));
    this.visible.update(shown.flatMap(({ item }) => this.#visibleKey(item) ?? []));
  }

  /** Undefined for rows that look the same whether they are seen or not. */
  #visibleKey(row: ChatTimelineRow): string | undefined {
    if (row.kind === "day" || row.kind === "voice-upload") return undefined;
    if (row.kind === "gif-upload") return row.clientMsgId;
    if (row.kind === "attachment" && row.attachment.kind === "gif") {
      const draft = this.#page.memory.media.gifForMessage(row.attachment.mediaId);
      return draft ? `upload:${draft.clientUploadId}` : row.clientMsgId;
    }
    const hasAvatar =
      this.#page.conversation.recipient.kind === "group" &&
      row.kind !== "system" &&
      row.kind !== "revoked" &&
      row.senderId !== this.#page.ownUserId;
    return hasAvatar ? row.clientMsgId : undefined;
  }
}
