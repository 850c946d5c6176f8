import type { PrivateAttachmentReference } from "../../../core/messages/attachments";
import type { AttachmentMessage, ChatMessage } from "../../../core/messages/chatMessage";
import { Subscribable } from "../../../lib/subscribable";
import type { OpenSound, PrepareSound } from "../../../platform/soundPlayerDoor";
import type { PrivateDownload, PrivateFile } from "../media/privateDownloads";
import type { VoiceAccess } from "../media/voiceAccess";
import { RecentVoiceFile, releaseVoiceFile } from "./RecentVoiceFile";
import { type ProgressBar, VoiceEngine } from "./VoiceEngine";
import { createVoiceClock, IDLE_TIME } from "./voiceClock";

export interface VoicePlaybackIo {
  readonly conversationId: string;
  /** The account that is signed in now. */
  readonly getScopeKey: () => string | undefined;
  /** Media of the chat may be played now. */
  readonly isActive: () => boolean;
  readonly messageById: (clientMsgId: string) => ChatMessage | undefined;
  readonly getAccess: (
    attachment: PrivateAttachmentReference,
    signal: AbortSignal,
  ) => Promise<VoiceAccess>;
  readonly downloadPrivateToCache: PrivateDownload;
  readonly prepareSound: PrepareSound;
  readonly progress: ProgressBar;
}

export interface VoicePlaybackState {
  /** The client id of the message whose clip is in the player. */
  readonly messageId?: string | undefined;
  /** The last clip could not be played to its end. */
  readonly failed: boolean;
}

interface Clip {
  readonly messageId: string;
  readonly file: PrivateFile;
  readonly expiresAtMs: number;
}

/** Plays the voice messages of one chat, one at a time, and deletes their files behind it. */
export class VoicePlayback extends Subscribable<VoicePlaybackState> {
  readonly clock = createVoiceClock();
  readonly #io: VoicePlaybackIo;
  readonly #recent = new RecentVoiceFile();
  #clip: Clip | undefined;
  #engine: VoiceEngine | undefined;
  /** Aborted as soon as something else is wanted. */
  #load: AbortController | undefined;

  constructor(io: VoicePlaybackIo) {
    super({ failed: false });
    this.#io = io;
  }

  get messageId(): string | undefined {
    return this.#clip?.messageId;
  }

  /**
   * Plays a message from its start or from a fraction of it. For the one in the player: pauses it, lets it go on, or
   * moves it. Rejects when the clip can't be had and is still wanted.
   */
  async play(
    message: AttachmentMessage,
    signal: AbortSignal,
    isShown: () => boolean,
    fraction?: number,
  ): Promise<void> {
    const { attachment, clientMsgId } = message;
    const isPlayable =
      message.scopeKey === this.#io.getScopeKey() &&
      message.conversationId === this.#io.conversationId &&
      attachment.kind === "voice";
    if (!isPlayable || signal.aborted || !isShown() || !this.#io.isActive()) return;

    if (clientMsgId === this.messageId) {
      if (fraction === undefined) this.#engine?.toggle();
      else this.#engine?.seek(fraction);
      return;
    }
    const recent = this.#recent.take(clientMsgId);
    this.close();
    this.publish({ failed: false });
    const openSound = this.#io.prepareSound();
    const open = (file: PrivateFile, expiresAtMs: number) => {
      const clip = { messageId: clientMsgId, file, expiresAtMs };
      this.#open(clip, openSound, attachment.durationMs, fraction);
    };
    if (recent) {
      if (this.#isStillThere(clientMsgId)) open(recent.file, recent.expiresAtMs);
      else releaseVoiceFile(recent.file);
      return;
    }

    const load = new AbortController();
    this.#load = load;
    const abort = () => load.abort();
    signal.addEventListener("abort", abort);
    const isWanted = () => !load.signal.aborted && this.#io.isActive() && isShown();
    try {
      const access = await this.#io.getAccess(attachment, load.signal);
      if (!isWanted()) return;
      const file = await this.#io.downloadPrivateToCache(
        access.url,
        attachment.fileName,
        access.byteLength,
        load.signal,
        message.scopeKey,
      );
      if (isWanted()) open(file, access.expiresAtMs);
      else releaseVoiceFile(file);
    } catch (failure) {
      if (isWanted()) throw failure;
    } finally {
      signal.removeEventListener("abort", abort);
      if (this.#load === load) this.#load = undefined;
    }
  }

  /** For when something else is to be heard, or a recording would hear the clip. */
  pause(): void {
    this.#load?.abort();
    this.#engine?.pause();
  }

  /** Stops everything and deletes the files. */
  close(): void {
    this.#load?.abort();
    this.#load = undefined;
    const file = this.#unload();
    if (file) releaseVoiceFile(file);
    this.#recent.clear();
  }

  /** For when messages were deleted: their sound goes with them. */
  closeDeleted(): void {
    const id = this.messageId ?? this.#recent.messageId;
    if (id !== undefined && !this.#isStillThere(id)) this.close();
  }

  #isStillThere(clientMsgId: string): boolean {
    return this.#io.messageById(clientMsgId)?.kind === "attachment";
  }

  #open(clip: Clip, openSound: OpenSound, durationMs: number, startFraction = 0): void {
    const { messageId, file, expiresAtMs } = clip;
    this.#clip = clip;
    this.clock.set({ ...IDLE_TIME, duration: durationMs / 1000 });
    this.#engine = new VoiceEngine(
      { uri: file.uri, durationMs, startFraction },
      {
        openSound,
        clock: this.clock,
        progress: this.#io.progress,
        onEnded: () => {
          this.#unload();
          this.#recent.keep({ id: messageId, file, expiresAtMs });
        },
        onFailed: () => {
          this.close();
          this.publish({ failed: true });
        },
      },
    );
    this.publish({ messageId, failed: false });
  }

  /** Empties the player; the file is the caller's from then on. */
  #unload(): PrivateFile | undefined {
    const clip = this.#clip;
    this.#clip = undefined;
    this.#engine?.close();
    this.#engine = undefined;
    this.#io.progress.set(0);
    this.clock.set(IDLE_TIME);
    if (clip || this.getSnapshot().failed) this.publish({ failed: false });
    return clip?.file;
  }
}
