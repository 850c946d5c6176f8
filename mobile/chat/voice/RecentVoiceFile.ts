import type { PrivateFile } from "../media/privateDownloads";

export interface RecentVoice {
  /** The client id of its message. */
  readonly id: string;
  readonly file: PrivateFile;
  /** When the right to read it ends. */
  readonly expiresAtMs: number;
}

const KEPT_MS = 60_000;

/** Keeps the clip that ended last for a moment: people like to hear a message again. */
export class RecentVoiceFile {
  #entry: RecentVoice | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #usableUntil = 0;

  get messageId(): string | undefined {
    return this.#entry?.id;
  }

  clear(): void {
    clearTimeout(this.#timer);
    const entry = this.#entry;
    this.#entry = undefined;
    if (entry) releaseVoiceFile(entry.file);
  }

  keep(entry: RecentVoice): void {
    this.clear();
    this.#entry = entry;
    const now = Date.now();
    this.#usableUntil = Math.min(now + KEPT_MS, entry.expiresAtMs);
    if (this.#usableUntil <= now) this.clear();
    else this.#timer = setTimeout(() => this.clear(), this.#usableUntil - now);
  }

  /** Hands the clip over when it is this message's; any other is deleted. */
  take(id: string): RecentVoice | undefined {
    const entry = this.#entry;
    if (entry?.id !== id || this.#usableUntil <= Date.now()) {
      this.clear();
      return undefined;
    }
    clearTimeout(this.#timer);
    this.#entry = undefined;
    return entry;
  }
}

export function releaseVoiceFile({ cleanup }: PrivateFile): void {
  cleanup().catch(() => {
    console.warn("[Pelio Chat] VOICE-CACHE: temporary audio cleanup was not confirmed.");
  });
}
