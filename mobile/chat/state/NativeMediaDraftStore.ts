import type { PrivateAttachmentReference } from "../../../core/messages/attachments";
import type { AttachmentMessage, ChatMessage } from "../../../core/messages/chatMessage";
import { historyInsertionIndex } from "../../../core/messages/history/historyOrder";
import type { PrivateImageReference } from "../../../core/messages/images";
import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import { Listeners } from "../../../lib/subscribable";
import type { MediaSelection, StickerSelection } from "../media/MediaSelection";

/** One file on its way into the chat. */
export interface MediaDraft {
  readonly clientUploadId: string;
  readonly phase: "selected" | "uploading" | "ready" | "sending" | "retryable" | "uncertain";
  /** Sent without a preview. */
  readonly direct: boolean;
  /** Nothing more of it goes out before the person says so. */
  readonly waits?: boolean | undefined;
  /** How often in a row it went on by itself after the line had failed. */
  readonly retries?: number | undefined;
  readonly createdAtMs: number;
  /** On the monotonic clock; for recordings only. */
  readonly queuedAtMs?: number | undefined;
  readonly selection: MediaSelection | StickerSelection;
  readonly mediaId?: string | undefined;
  readonly resource?:
    | { readonly kind: "image"; readonly value: PrivateImageReference }
    | { readonly kind: "attachment"; readonly value: PrivateAttachmentReference }
    | undefined;
  /** The server keeps it: it can't be cancelled any more. */
  readonly retained?: boolean | undefined;
  /** Percent, a whole number. */
  readonly progress?: number | undefined;
  readonly error?: string | undefined;
  readonly failure?: { readonly cause: unknown } | undefined;
}

export type DisposeSelection = (selection: MediaDraft["selection"]) => void;

interface LastSent {
  readonly mediaId: string;
  readonly messageId?: string | undefined;
  readonly sentAtMs?: number | undefined;
  readonly kind: "voice" | "gif";
}

const MOST_SENT_GIFS = 8;
const MOST_VOICE_ROWS = 64;

/** Whoever takes the drafts of a chat to the service. */
export interface MediaSender {
  /** What held them up may be over. */
  readonly resume: () => void;
  /** Stops. What is on its way goes on with `resume`. */
  readonly leave: () => void;
}

/** The uploads of one chat, one at a time, and what lets a sent message take over its upload's row. */
export class NativeMediaDraftStore {
  /** There is one as soon as there are drafts; it outlives the page of the chat. */
  sender: MediaSender | undefined;
  readonly #listeners = new Listeners();
  #value: MediaDraft | undefined;
  /** `#value` as of the last change that was more than progress. */
  #timelineValue: MediaDraft | undefined;
  #queue: readonly MediaDraft[] = [];
  readonly #sentGifs = new Map<string, MediaDraft>();
  /** Client message id of a sent recording to the id of its upload. */
  readonly #voiceRows = new Map<string, string>();
  #lastSent: LastSent | undefined;

  readonly getSnapshot = (): MediaDraft | undefined => this.#value;
  /** Does not change while only the progress does. */
  readonly getTimelineSnapshot = (): MediaDraft | undefined => this.#timelineValue;
  /** Those that wait behind it. */
  readonly getQueue = (): readonly MediaDraft[] => this.#queue;
  readonly subscribe = this.#listeners.subscribe;

  set(draft: MediaDraft | undefined): void {
    this.#value = draft;
    this.#timelineValue = draft;
    this.#listeners.notify();
  }

  enqueue(drafts: readonly MediaDraft[]): void {
    this.#queue = [...this.#queue, ...drafts];
    if (this.#value) this.#listeners.notify();
    else this.#next();
  }

  update(clientUploadId: string, change: Partial<MediaDraft>): void {
    const draft = this.#active(clientUploadId);
    if (draft) this.set({ ...draft, ...change });
  }

  setProgress(clientUploadId: string, progress: number): void {
    const draft = this.#active(clientUploadId);
    if (!draft || draft.progress === progress) return;
    this.#value = { ...draft, progress };
    this.#listeners.notify();
  }

  complete(clientUploadId: string): void {
    if (this.#active(clientUploadId)) this.#next();
  }

  /** Lets others go before the active draft, when some of them did not fail. */
  postpone(): void {
    if (!this.#value || this.#queue.every(({ failure }) => failure)) return;
    this.#queue = [...this.#queue, this.#value];
    this.#next();
  }

  /** Ends the active draft, whose file is disposed of unless the chat goes on showing it. */
  finish(
    clientUploadId: string,
    dispose: DisposeSelection,
    sent: boolean,
    messageId?: string,
    sentAtMs?: number,
  ): void {
    const draft = this.#active(clientUploadId);
    if (!draft) return;
    const { mediaId, selection } = draft;
    const { kind } = selection;
    const keepsRow = sent && draft.direct && mediaId !== undefined;
    if (keepsRow && (kind === "voice" || kind === "gif")) {
      this.#lastSent = { mediaId, messageId, sentAtMs, kind };
    }
    if (keepsRow && kind === "voice" && messageId !== undefined) {
      this.#voiceRows.set(messageId, clientUploadId);
      dropOldest(this.#voiceRows, MOST_VOICE_ROWS);
    }
    if (keepsRow && kind === "gif") {
      this.#sentGifs.set(mediaId, draft);
      const dropped = dropOldest(this.#sentGifs, MOST_SENT_GIFS);
      if (dropped) dispose(dropped.selection);
    } else {
      dispose(selection);
    }
    this.complete(clientUploadId);
  }

  /** Disposes of nothing: its caller took the `selections` before. */
  clear(): void {
    this.#queue = [];
    this.set(undefined);
  }

  selections(): MediaDraft["selection"][] {
    const drafts = this.#value ? [this.#value, ...this.#queue] : this.#queue;
    return drafts.map(({ selection }) => selection);
  }

  releaseSentGifs(dispose: DisposeSelection): void {
    const drafts = [...this.#sentGifs.values()];
    this.#lastSent = undefined;
    this.#voiceRows.clear();
    this.#sentGifs.clear();
    for (const { selection } of drafts) dispose(selection);
  }

  gifForMessage(mediaId: string): MediaDraft | undefined {
    const draft = this.#value;
    const isActive = draft?.mediaId === mediaId && draft.selection.kind === "gif";
    return isActive ? draft : this.#sentGifs.get(mediaId);
  }

  voiceUploadId({ attachment, clientMsgId }: AttachmentMessage): string | undefined {
    if (attachment.kind !== "voice") return undefined;
    const draft = this.#value;
    const isActive =
      draft?.direct && draft.selection.kind === "voice" && draft.mediaId === attachment.mediaId;
    return isActive ? draft.clientUploadId : this.#voiceRows.get(clientMsgId);
  }

  /**
   * The messages that the chat shows. Those of the shell may lag behind the session: just after a send
   * the upload's row would already be gone and its message not yet there.
   */
  messagesDuringHandoff(
    shell: SessionSnapshot,
    live: SessionSnapshot,
    conversationId: string,
    ownUserId: string,
  ): readonly ChatMessage[] {
    const sent = this.#lastSent;
    if (!sent || shell.messages === live.messages || !isSameSession(shell, live)) {
      return shell.messages;
    }
    const isSent = (message: ChatMessage) =>
      message.scopeKey === shell.scope?.scopeKey &&
      message.conversationId === conversationId &&
      message.senderId === ownUserId &&
      (sent.messageId === undefined
        ? message.kind === "attachment" &&
          message.attachment.kind === sent.kind &&
          message.attachment.mediaId === sent.mediaId
        : message.clientMsgId === sent.messageId);
    const shown = findSent(shell.messages, sent, isSent);
    return shown === findSent(live.messages, sent, isSent) ? shell.messages : live.messages;
  }

  #active(clientUploadId: string): MediaDraft | undefined {
    return this.#value?.clientUploadId === clientUploadId ? this.#value : undefined;
  }

  #next(): void {
    const [next, ...queue] = this.#queue;
    this.#queue = queue;
    this.set(next);
  }
}

/** The draft that stands as a row at the end of the chat, until its message does. */
export function pendingMediaDraft(
  draft: MediaDraft | undefined,
  messages: readonly ChatMessage[],
  conversationId: string,
  ownUserId: string,
): MediaDraft | undefined {
  const kind = draft?.selection.kind;
  if (!draft?.direct || (kind !== "voice" && kind !== "gif")) return undefined;
  const { mediaId } = draft;
  const isShown = messages.findLast(
    (message) =>
      mediaId !== undefined &&
      message.kind === "attachment" &&
      message.attachment.mediaId === mediaId &&
      message.conversationId === conversationId &&
      message.senderId === ownUserId,
  );
  return isShown ? undefined : draft;
}

/** Entries keep the order in which they came. */
function dropOldest<Value>(map: Map<string, Value>, most: number): Value | undefined {
  const [oldest] = map;
  if (map.size <= most || !oldest) return undefined;
  map.delete(oldest[0]);
  return oldest[1];
}

const isSameSession = (a: SessionSnapshot, b: SessionSnapshot) =>
  a.scope !== undefined &&
  a.scope === b.scope &&
  a.generation === b.generation &&
  a.phase === "ready" &&
  b.phase === "ready" &&
  a.groupsRevision === b.groupsRevision &&
  a.recoveryRevision === b.recoveryRevision;

function findSent(
  messages: readonly ChatMessage[],
  { messageId, sentAtMs }: LastSent,
  isSent: (message: ChatMessage) => boolean,
): ChatMessage | undefined {
  if (messageId !== undefined && sentAtMs !== undefined) {
    const candidate = messages[historyInsertionIndex(messages, sentAtMs)];
    if (candidate?.sentAtMs === sentAtMs && isSent(candidate)) return candidate;
  }
  return messages.find(isSent);
}
