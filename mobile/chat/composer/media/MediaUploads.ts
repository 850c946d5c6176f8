import type { LocalizedText } from "../../../../core/i18n/localize";
import type { ChatCapture } from "../../../../platform/cameraDoor";
import type { AppStateDoor } from "../../../../platform/doors";
import type { MediaSelection, StickerSelection } from "../../media/MediaSelection";
import type {
  MediaDraft,
  MediaSender,
  NativeMediaDraftStore,
} from "../../state/NativeMediaDraftStore";
import type { DraftWork, MediaChat, UploadDevice } from "./DraftWork";
import { MediaRunner, type Run } from "./MediaRunner";
import { isFaultOfFile, isFaultOfLine } from "./mediaResource";
import { sendDraft } from "./sendDraft";
import { cancelDraft, inspectDraft, NO_FAILURE } from "./settleDraft";
import { uploadDraft } from "./uploadDraft";

/** What the panel offers: a photo library, files, and the camera for photos and films. */
export type AttachmentChoice = "image" | "video" | "file" | "gif" | "camera" | "record";

export interface MediaPickers {
  readonly chooseNativeImages: () => Promise<MediaSelection[]>;
  readonly chooseNativeMedia: (
    kind: "video" | "file" | "gif",
  ) => Promise<MediaSelection | undefined>;
  readonly captureNativeMedia: (
    wanted: ChatCapture,
    signal: AbortSignal,
  ) => Promise<MediaSelection[]>;
}

/** How things stand with the chat, and what its page is told. */
export interface MediaChatState {
  readonly page: DraftWork["page"];
  /** The person may send media here, as soon as there is a connection. */
  readonly maySend: boolean;
  /** A GIF or a sticker stands in the chat now. */
  readonly onQueued: () => void;
  readonly onSent: (kind: string, clientMsgId: string) => void;
  readonly close: () => void;
}

export interface MediaUploadsInput {
  readonly conversation: MediaChat;
  readonly store: NativeMediaDraftStore;
  readonly device: UploadDevice & MediaPickers & { readonly appState: AppStateDoor };
  /** The page that shows the chat, or did so last. */
  readonly current: () => MediaChatState;
}

const MOST_RETRIES = 3;
/** Before the first retry while there is a connection; four times as long before each one after it. */
const PAUSE_MS = 1000;

/**
 * Takes the media of one chat from the choice to the message, one after another. Goes on while the chat is closed, as
 * long as the app is in front, and when the connection or the app is back.
 */
export class MediaUploads implements MediaSender {
  readonly #input: MediaUploadsInput;
  readonly #runner = new MediaRunner();
  /** Until it ends, nothing goes out by itself. */
  #pause: ReturnType<typeof setTimeout> | undefined;
  /** A system picker sends the app to the background; that must not end the run that opened it. */
  #isPicking = false;
  #wasPutAway = false;

  constructor(input: MediaUploadsInput) {
    this.#input = input;
    input.store.sender = this;
  }

  get runs(): Pick<MediaRunner, "getSnapshot" | "subscribe" | "forget"> {
    return this.#runner;
  }

  readonly resume = (): void => {
    this.#endPause();
    this.#sendNext();
  };

  readonly leave = (): void => {
    this.#endPause();
    this.#wasPutAway = true;
    this.#runner.leave();
  };

  /** The person wants the active draft sent, from wherever it stands. */
  readonly send = (): Promise<void> => {
    this.#endPause();
    this.#amend({ waits: false, retries: 0 });
    return this.#send();
  };

  readonly inspect = (): Promise<void> => {
    this.#amend({ waits: true });
    return this.#run((work) => inspectDraft(work, this.#notify));
  };

  readonly cancel = (): Promise<void> => {
    this.#endPause();
    this.#amend({ waits: true });
    return this.#run(async (work) => {
      await cancelDraft(work);
      if (!work.store.getSnapshot()) this.#input.current().close();
    });
  };

  readonly choose = (choice: AttachmentChoice): Promise<void> | undefined =>
    this.#canSend()
      ? this.#run(async ({ signal, assertCurrent, store, device }) => {
          const selections = await this.#pick(choice, signal);
          try {
            assertCurrent();
          } catch (left) {
            for (const selection of selections) device.disposeSelection(selection);
            throw left;
          }
          if (selections.length === 0) {
            if (choice !== "gif") this.#notify("已取消选择。");
            return;
          }
          // What was taken or chosen from many kinds is looked at before it goes out.
          const direct = choice === "image" || choice === "gif";
          store.enqueue(selections.map((selection) => this.#draft(selection, direct)));
          if (choice === "gif") this.#input.current().onQueued();
        })
      : undefined;

  sendSticker(selection: StickerSelection): void {
    const { store, current } = this.#input;
    if (!this.#canSend() || this.#runner.getSnapshot().busy || store.getSnapshot()) return;
    store.set(this.#draft(selection, true));
    current().onQueued();
  }

  /** The person wants no more of this upload; what became of it is read from the server then. */
  readonly stop = (): void => this.#runner.stop();

  /** The page of the chat has gone, and with it the camera that it may have opened. */
  readonly leavePicker = (): void => {
    if (this.#isPicking) this.#runner.leave();
  };

  /** The person may no longer see the media of this group. */
  revoke(): void {
    const { store, device, current } = this.#input;
    this.leave();
    for (const selection of store.selections()) device.disposeSelection(selection);
    store.clear();
    current().close();
  }

  readonly #notify = (notice: string | LocalizedText) => this.#runner.notify(notice);

  readonly #canSend = (): boolean => {
    const { page, maySend } = this.#input.current();
    return maySend && page.session.snapshot.phase === "ready";
  };

  #amend(change: Partial<MediaDraft>): void {
    const { store } = this.#input;
    const draft = store.getSnapshot();
    if (draft) store.update(draft.clientUploadId, change);
  }

  /** Sends the active draft when nobody has to press a button for it. */
  #sendNext(): void {
    const { store, device } = this.#input;
    if (this.#runner.getSnapshot().busy) return;
    const { failure } = store.getSnapshot() ?? {};
    if (failure && isFaultOfFile(failure.cause)) store.postpone();
    const draft = store.getSnapshot();
    if (!draft) return;
    if (this.#hasLeftGroup()) {
      // What was meant for the group goes with it.
      this.revoke();
      return;
    }
    if (draft.waits || this.#pause || !this.#canSend() || !device.appState.isActive()) return;
    void this.#send();
  }

  #hasLeftGroup(): boolean {
    const { conversation, current } = this.#input;
    const { kind, id } = conversation.recipient;
    const { leftGroupIds } = current().page.session.snapshot;
    return kind === "group" && !!leftGroupIds?.has(id);
  }

  #send(): Promise<void> {
    return this.#run(async (work) => {
      try {
        await this.#advance(work);
      } catch (cause) {
        if (!this.#recover(cause, work.signal)) throw cause;
      }
    });
  }

  async #advance(work: DraftWork): Promise<void> {
    const phase = () => work.store.getSnapshot()?.phase;
    if (phase() === "uncertain") {
      await inspectDraft(work, (notice) => {
        if (!this.#pauseBeforeRetry()) this.#notify(notice);
      });
    }
    work.assertCurrent();
    let isRetained = false;
    if (phase() === "selected" || phase() === "retryable") isRetained = await uploadDraft(work);
    work.assertCurrent();
    if (phase() !== "ready") return;
    const sent = await sendDraft(work, isRetained);
    if (!sent) return;
    const { onSent, close } = this.#input.current();
    onSent(sent.kind, sent.clientMsgId);
    if (!work.store.getSnapshot()) close();
  }

  /** Lets a failed draft go on by itself; false when the person has to say what becomes of it. */
  #recover(cause: unknown, { aborted }: AbortSignal): boolean {
    if (aborted && this.#wasPutAway) {
      this.#amend(NO_FAILURE);
      return true;
    }
    if (!aborted && isFaultOfLine(cause)) return this.#pauseBeforeRetry();
    this.#amend({ waits: true });
    return false;
  }

  /** False when the line has failed too often. */
  #pauseBeforeRetry(): boolean {
    const { store } = this.#input;
    const { retries = 0 } = store.getSnapshot() ?? {};
    if (retries === MOST_RETRIES) {
      this.#amend({ waits: true });
      return false;
    }
    this.#amend({ ...NO_FAILURE, retries: retries + 1 });
    this.#endPause();
    this.#pause = setTimeout(this.resume, PAUSE_MS * 4 ** retries);
    return true;
  }

  #endPause(): void {
    clearTimeout(this.#pause);
    this.#pause = undefined;
  }

  async #run(step: (work: DraftWork) => Promise<void>): Promise<void> {
    const { conversation, store, device, current } = this.#input;
    const { page } = current();
    const canSend = this.#canSend;
    this.#wasPutAway = false;
    const unsubscribe = device.appState.subscribe((inFront) => {
      // A picker of the system covers the app too.
      if (!inFront && !this.#isPicking) this.leave();
    });
    await this.#runner.run((run: Run) =>
      step({ ...run, conversation, store, device, page, canSend }),
    );
    unsubscribe();
    this.#sendNext();
  }

  async #pick(choice: AttachmentChoice, signal: AbortSignal): Promise<MediaSelection[]> {
    const { device, conversation, current } = this.#input;
    const { scopeKey = "" } = current().page.session.snapshot.scope ?? {};
    const chat = { scopeKey, conversationId: conversation.id };
    this.#isPicking = true;
    try {
      switch (choice) {
        case "image":
          return await device.chooseNativeImages();
        case "camera":
          return await device.captureNativeMedia({ kind: "image", ...chat }, signal);
        case "record":
          return await device.captureNativeMedia({ kind: "video", ...chat }, signal);
        default: {
          const selection = await device.chooseNativeMedia(choice);
          return selection ? [selection] : [];
        }
      }
    } finally {
      this.#isPicking = false;
    }
  }

  #draft(selection: MediaDraft["selection"], direct: boolean): MediaDraft {
    return {
      selection,
      clientUploadId: this.#input.device.randomUuid(),
      phase: "selected",
      direct,
      waits: !direct,
      createdAtMs: Date.now(),
    };
  }
}

/** The panel says nothing of what goes well by itself. */
export function isGoingWell(
  { direct, waits, failure, error }: MediaDraft,
  run: { readonly busy: boolean; readonly failure?: unknown; readonly notice?: unknown },
  canSend: boolean,
): boolean {
  if (!direct) return false;
  const isQuiet = !run.failure && !run.notice && !failure && !error;
  return run.busy || (canSend && !waits && isQuiet);
}
