import type { LocalizedText } from "../../../core/i18n/localize";
import { createReplyReference, findCreatedFailedDraft } from "../../../core/messages/chatMessage";
import type { ReplyReference } from "../../../core/messages/replyReference";
import { createChatViewValue } from "../../ui/lists/VisibleKeyStore";
import type { ChatPage } from "./ChatPage";
import type { ChatScroll } from "./ChatScroll";
import type { SentRow } from "./chatState";
import { canBeQuoted } from "./NativeDraftStore";
import { nextFrame } from "./nextFrame";
import { type SentBubbleWatch, watchSentBubblePosition } from "./sentBubble";

/** The one channel from the composer to the page; empty once the page is gone. */
export interface ComposerEvents {
  current:
    | {
        readonly send: () => void;
        readonly latest: () => void;
        readonly followSentRow: (id: string, anchored?: boolean) => void;
        readonly setError: (error: LocalizedText) => void;
      }
    | undefined;
}

/** Sends the draft of one open chat and brings what was sent into view. */
export class ChatSending {
  readonly #page: ChatPage;
  readonly #scroll: ChatScroll;
  /** The newest target, until the list has gone there. */
  #target: SentRow | undefined;
  #watch: SentBubbleWatch | undefined;

  constructor(page: ChatPage, scroll: ChatScroll) {
    this.#page = page;
    this.#scroll = scroll;
  }

  /** Fails when the text was not sent. */
  readonly sendDraft = async (): Promise<void> => {
    const { session, conversation, memory, ownUserId } = this.#page;
    const receipt = memory.drafts.submit();
    if (!receipt) return;
    const { dragCount } = this.#page;
    const anchored = this.#scroll.isPinnedToBottom;
    const draft = {
      conversationId: conversation.id,
      recipient: conversation.recipient,
      text: receipt.text,
      replyTo: receipt.reply,
      mentions: receipt.mentions,
    };
    let created: { readonly id: string; readonly generation: number } | undefined;
    try {
      draft.replyTo = await this.#asItIsNow(receipt.reply);
      await session.sendText(
        draft,
        (clientMsgId) => {
          created = { id: clientMsgId, generation: session.snapshot.generation };
          if (dragCount === this.#page.dragCount) this.followSentRow(clientMsgId, anchored);
        },
        // It stands in the chat now, and the next one may follow.
        () => memory.drafts.settle(receipt, true),
      );
    } catch (failure) {
      const { messages, scope, generation } = session.snapshot;
      const scopeKey = scope?.scopeKey ?? "";
      const sender = { scopeKey, senderId: ownUserId };
      // A failed message stays in the chat with its own retry, and comes back with the next sign-in when this one has
      // ended; else the text comes back.
      const failed = findCreatedFailedDraft(messages, created?.id, { ...draft, ...sender });
      const hasEnded = created !== undefined && created.generation !== generation;
      memory.drafts.settle(receipt, hasEnded || failed !== undefined);
      throw failure;
    }
    memory.drafts.settle(receipt, true);
  };

  /**
   * A reply that came back with a page that was loaded again may be to a message that is not loaded yet, and that was
   * edited meanwhile or is gone.
   */
  async #asItIsNow(reply: ReplyReference | undefined): Promise<ReplyReference | undefined> {
    if (!reply?.sequence) return reply;
    const { session, conversation } = this.#page;
    const { id: conversationId, recipient } = conversation;
    const find = () => session.messageById(conversationId, reply.clientMsgId, reply.sentAtMs);
    if (find()) return reply;
    const place = { begin: reply.sequence, end: reply.sequence };
    try {
      await session.loadMessageWindow({ conversationId, recipient, ...place });
    } catch {
      // Sending tells what is wrong.
      return reply;
    }
    const quoted = find();
    return quoted && canBeQuoted(quoted) ? createReplyReference(quoted) : undefined;
  }

  readonly followSentRow = (id: string, anchored = this.#scroll.isPinnedToBottom): void => {
    if (!this.#page.isShown) return;
    this.reveal();
    this.#target = { id, visibility: anchored ? createChatViewValue(false) : undefined };
    this.#page.change({ sentRow: this.#target });
  };

  /** The person goes elsewhere, or the page does. */
  unfollow(): void {
    this.reveal();
    this.#target = undefined;
    this.#page.change({ sentRow: undefined });
  }

  /** Shows the bubble that waits for its place. */
  reveal(): void {
    this.#page.getSnapshot().sentRow?.visibility?.set(true);
  }

  /** Keeps the newest bubble hidden until it stands above the composer; returns the function that ends this. */
  watchBubble(): () => void {
    const measure = () => {
      const { list } = this.#page;
      this.scrollToSentRow(false);
      const edges = list?.edges();
      if (!edges || edges.content.height <= 0 || edges.container.height <= 0) return undefined;
      const overlap = edges.content.bottom - edges.container.bottom;
      return { overlap, align: () => list?.scrollToEnd(false) };
    };
    const watch = watchSentBubblePosition(measure, () => this.reveal(), nextFrame);
    this.#watch = watch;
    return () => {
      watch.stop();
      if (this.#watch === watch) this.#watch = undefined;
    };
  }

  /** The list or its content moved. */
  recheckBubble(): void {
    this.#watch?.schedule();
  }

  /** The target, while it is still to be reached. */
  get pending(): SentRow | undefined {
    const { sentRow } = this.#page.getSnapshot();
    return this.#target && this.#target === sentRow ? sentRow : undefined;
  }

  /** Called whenever the list has laid out its rows. */
  scrollToSentRow(animated: boolean): void {
    const page = this.#page;
    const target = this.pending;
    if (!target || !page.value.active || page.hasPinnedWindow || !page.list) return;
    if (this.#scroll.indexOf(target.id) < 0) return;
    this.#target = undefined;
    this.#scroll.interrupt();
    page.pagingArmed = false;
    page.dragged = false;
    page.list.scrollToEnd(animated && !target.visibility);
  }
}
