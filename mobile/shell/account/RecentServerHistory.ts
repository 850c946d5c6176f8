import { CoreError } from "../../../core/kernel/CoreError";
import { withDeadline } from "../../../core/kernel/deadline";
import {
  type RecentServer,
  rememberRecentServer,
  type ServerIdentity,
  updateRememberedUsername,
} from "../../../core/kernel/recentServers";

/** What the server picker shows; replaced whole on every change. */
export interface RecentServerView {
  readonly servers: readonly RecentServer[];
  /** Until the first read has ended, one way or the other. */
  readonly loading: boolean;
  readonly issue?: "read-failed" | "write-failed" | undefined;
}

export interface RecentServerStorage {
  read(): Promise<readonly RecentServer[]>;
  write(servers: readonly RecentServer[]): Promise<void>;
}

type Change = (servers: readonly RecentServer[]) => RecentServer[];

const STORAGE_MS = 5000;

/** The recent servers in memory, written behind. Reads and writes never overlap their own kind. */
export class RecentServerHistory {
  readonly #storage: RecentServerStorage;
  readonly #changed: () => void;
  readonly #written: () => void;
  #view: RecentServerView = { servers: [], loading: true };
  #attached = false;
  #loaded = false;
  #reading: AbortController | undefined;
  /** Changes made since a read that never answered: the file is still good and must not be overwritten. */
  #unread: Change[] | undefined;
  #revision = 0;
  #unwritten = false;
  #writing = false;

  constructor(storage: RecentServerStorage, changed: () => void, written: () => void) {
    this.#storage = storage;
    this.#changed = changed;
    this.#written = written;
  }

  get view(): RecentServerView {
    return this.#view;
  }

  attach(): void {
    this.#attached = true;
  }

  detach(): void {
    this.#attached = false;
    this.#reading?.abort();
  }

  async load(): Promise<void> {
    if (this.#loaded || !this.#attached) return;
    this.#reading?.abort();
    const reading = new AbortController();
    this.#reading = reading;
    const revision = this.#revision;
    try {
      const servers = await this.#read(reading.signal);
      if (reading.signal.aborted) return;
      // A change made meanwhile wins over the file.
      const isNews = revision === this.#revision;
      this.#show({ loading: false, ...(isNews && { servers }) });
    } catch (failure) {
      if (reading.signal.aborted) return;
      if (isTimeout(failure)) this.#unread = [];
      this.#show({ loading: false, issue: "read-failed" });
    }
    this.#loaded = true;
  }

  /** Another window has written the file. What this one is writing takes its place. */
  async reload(): Promise<void> {
    if (this.#writing) return;
    this.#loaded = false;
    await this.load();
  }

  /** A user name that was remembered for the server stays. */
  remember(entered: RecentServer): void {
    this.#change((servers) => rememberRecentServer(servers, entered));
  }

  updateUsername(server: ServerIdentity, username: string | undefined): void {
    this.#change((servers) => updateRememberedUsername(servers, server, username));
  }

  remove(serverOrigin: string): void {
    this.#change((servers) => servers.filter((server) => server.serverOrigin !== serverOrigin));
  }

  retrySave(): void {
    this.#unwritten = true;
    void this.#write();
  }

  #change(change: Change): void {
    const servers = change(this.#view.servers);
    this.#unread?.push(change);
    this.#revision += 1;
    this.#show({ servers });
    this.retrySave();
  }

  /** Goes on after `detach`: what a person has chosen is kept. */
  async #write(): Promise<void> {
    if (this.#writing) return;
    this.#writing = true;
    while (this.#unwritten) {
      this.#unwritten = false;
      const started = this.#writeNewest();
      await withDeadline(() => started, { timeoutMs: STORAGE_MS }).catch(() =>
        this.#show({ issue: "write-failed" }),
      );
      // One that is late may still reach the file: the next one waits for its end.
      await started.catch(() => undefined);
    }
    this.#writing = false;
  }

  async #writeNewest(): Promise<void> {
    if (this.#unread) await this.#readAgain(this.#unread);
    const revision = this.#revision;
    await this.#storage.write(this.#view.servers);
    this.#written();
    if (revision === this.#revision) this.#show({ issue: undefined });
  }

  /** Fails when the file still does not answer; one that is damaged gives way to the list in memory. */
  async #readAgain(changes: readonly Change[]): Promise<void> {
    try {
      const stored = await this.#read();
      const servers = changes.reduce<readonly RecentServer[]>(
        (list, change) => change(list),
        stored,
      );
      this.#show({ servers });
    } catch (failure) {
      if (isTimeout(failure)) throw failure;
    }
    this.#unread = undefined;
  }

  #read(signal?: AbortSignal): Promise<readonly RecentServer[]> {
    return withDeadline(() => this.#storage.read(), { signal, timeoutMs: STORAGE_MS });
  }

  #show(change: Partial<RecentServerView>): void {
    this.#view = { ...this.#view, ...change };
    if (this.#attached) this.#changed();
  }
}

function isTimeout(failure: unknown): boolean {
  return failure instanceof CoreError && failure.code === "REQUEST_TIMEOUT";
}
