import type { LocalizedText } from "../../../../core/i18n/localize";
import type { MediaSelection, StickerSelection } from "../../media/MediaSelection";
import type { MediaDraft, NativeMediaDraftStore } from "../../state/NativeMediaDraftStore";
import type { DraftWork, MediaChat, UploadDevice } from "./DraftWork";
import { MediaRunner, type Run } from "./MediaRunner";
import { sendDraft } from "./sendDraft";
import { cancelDraft, inspectDraft } from "./settleDraft";
import { uploadDraft } from "./uploadDraft";

/** What the panel offers: a photo library, files, and the camera for photos and films. */
export type AttachmentChoice = "image" | "video" | "file" | "gif" | "camera" | "record";

export interface MediaPickers {
  readonly chooseNativeImages: () => Promise<MediaSelection[]>;
  readonly chooseNativeMedia: (
    kind: "video" | "file" | "gif",
  ) => Promise<MediaSelection | undefined>;
  readonly captureNativeMedia: (
    kind: "image" | "video",
    signal: AbortSignal,
  ) => Promise<MediaSelection[]>;
}

/** How things stand with the chat, and what it is told. */
export interface MediaChatState {
  readonly page: DraftWork["page"];
  /** The chat is the page in front of the person. */
  readonly active: boolean;
  readonly canSend: boolean;
  /** A GIF or a sticker stands in the chat now. */
  readonly onQueued: () => void;
  readonly onSent: (kind: string, clientMsgId: string) => void;
  readonly close: () => void;
}

export interface MediaUploadsInput {
  readonly conversation: MediaChat;
  readonly store: NativeMediaDraftStore;
  readonly device: UploadDevice & MediaPickers;
  readonly current: () => MediaChatState;
}

/** Takes the media of one chat from the choice to the message, one after another. */
export class MediaUploads {
  readonly #input: MediaUploadsInput;
  readonly #runner: MediaRunner;
  /** The upload that was last begun without being asked for: each is tried once. */
  #tried: string | undefined;
  /** A system picker sends the app to the background; that must not end the run that opened it. */
  #isPicking = false;

  constructor(input: MediaUploadsInput) {
    this.#input = input;
    this.#runner = new MediaRunner(() => input.current().active);
  }

  get runs(): Pick<MediaRunner, "getSnapshot" | "subscribe"> {
    return this.#runner;
  }

  /** Sends the active draft when nobody has to press a button for it. */
  readonly sendNext = (): void => {
    const { store, current } = this.#input;
    const draft = store.getSnapshot();
    if (!draft?.direct || draft.phase === "retryable" || draft.failure) return;
    const { canSend, active } = current();
    if (!canSend || !active || this.#runner.getSnapshot().busy) return;
    if (draft.clientUploadId === this.#tried) return;
    this.#tried = draft.clientUploadId;
    void this.send();
  };

  /** Goes on from wherever the draft stands. */
  readonly send = (): Promise<void> =>
    this.#run(async (work) => {
      const phase = () => work.store.getSnapshot()?.phase;
      if (phase() === "uncertain") await inspectDraft(work, this.#notify);
      work.assertCurrent();
      let isRetained = false;
      if (phase() === "selected" || phase() === "retryable") {
        isRetained = await uploadDraft(work, (renamed) => {
          this.#tried = renamed;
        });
      }
      work.assertCurrent();
      if (phase() !== "ready") return;
      const sent = await sendDraft(work, isRetained);
      if (!sent) return;
      work.assertCurrent();
      const { onSent, close } = this.#input.current();
      onSent(sent.kind, sent.clientMsgId);
      if (!work.store.getSnapshot()) close();
    });

  readonly inspect = (): Promise<void> => this.#run((work) => inspectDraft(work, this.#notify));

  readonly cancel = (): Promise<void> =>
    this.#run(async (work) => {
      if (await cancelDraft(work)) this.#input.current().close();
    });

  readonly choose = (choice: AttachmentChoice): Promise<void> | undefined =>
    this.#input.current().canSend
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
    const { canSend, onQueued } = current();
    if (!canSend || this.#runner.getSnapshot().busy || store.getSnapshot()) return;
    store.set(this.#draft(selection, true));
    onQueued();
  }

  /** The person wants no more of this upload; what became of it is read from the server then. */
  readonly stop = (): void => this.#runner.stop();

  /** The chat is gone, or not to be seen any more. */
  readonly leave = (): void => this.#runner.leave();

  /** As `leave`, unless a picker of the system covers the chat. */
  readonly leaveUnlessPicking = (): void => {
    if (!this.#isPicking) this.leave();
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

  #run(step: (work: DraftWork) => Promise<void>): Promise<void> {
    const { conversation, store, device, current } = this.#input;
    const { page } = current();
    const canSend = () => current().canSend;
    return this.#runner.run((run: Run) =>
      step({ ...run, conversation, store, device, page, canSend }),
    );
  }

  async #pick(choice: AttachmentChoice, signal: AbortSignal): Promise<MediaSelection[]> {
    const { device } = this.#input;
    this.#isPicking = true;
    try {
      switch (choice) {
        case "image":
          return await device.chooseNativeImages();
        case "camera":
          return await device.captureNativeMedia("image", signal);
        case "record":
          return await device.captureNativeMedia("video", signal);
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
      createdAtMs: Date.now(),
    };
  }
}

/** The panel says nothing of what goes well by itself. */
export function isGoingWell(
  { direct, phase, failure, error }: MediaDraft,
  run: { readonly busy: boolean; readonly failure?: unknown; readonly notice?: unknown },
  canSend: boolean,
): boolean {
  if (!direct) return false;
  const isQuiet = !run.failure && !run.notice && !failure && !error;
  return run.busy || (canSend && phase !== "retryable" && isQuiet);
}
