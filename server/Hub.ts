import { randomUUID } from "node:crypto";
import { Allowance } from "./Allowance";
import { Connections } from "./Connections";
import { logFailure } from "./failureLog";
import { LeftSignIns } from "./home/LeftSignIns";
import { MediaFolder } from "./home/MediaFolder";
import { changeMedia } from "./home/mediaItems";
import { PasswordTries } from "./home/passwords";
import { removeUnusedFiles } from "./home/unusedFiles";
import { conversationRow } from "./im/conversations";
import { Switches } from "./Switches";
import { Signer } from "./secrets";
import { openStore } from "./store/openStore";
import type { AccountRow, Stored, Tables } from "./store/records";
import type { Store } from "./store/Store";
import { soon, Turns } from "./Turns";

export interface HubOptions {
  /** Where everything is kept; without it the server forgets all at its end. */
  dataDir?: string;
  name?: string;
  now?: () => number;
}

/** The state that every operation of the server works on. */
export class Hub {
  readonly store: Store;
  readonly blobs: MediaFolder;
  readonly signer: Signer;
  readonly connections: Connections;
  readonly switches = new Switches();
  readonly turns = new Turns();
  readonly passwordTries: PasswordTries;
  readonly allowance: Allowance;
  readonly leftSignIns = new LeftSignIns(this);
  readonly now: () => number;
  readonly dataDir: string | undefined;
  /** Whether there was no data before this start. */
  readonly isNew: boolean;
  isClosed = false;
  /** What is told when the changes of this turn of the event loop are saved, or can't be. */
  #kept: { tell(): void; refuse?: ((error: unknown) => void) | undefined }[] = [];

  constructor({ dataDir, name = "Pelio Chat", now = Date.now }: HubOptions = {}) {
    this.dataDir = dataDir;
    this.now = now;
    this.passwordTries = new PasswordTries(now);
    this.allowance = new Allowance(now);
    this.store = openStore(dataDir, () => {
      // A request that waits in the middle of its work leaves nothing behind that others could take back.
      process.nextTick(() => this.#keep());
      soon(() => this.saveIfPossible());
    });
    this.blobs = new MediaFolder(dataDir);
    try {
      this.signer = new Signer(dataDir);
      this.connections = new Connections((userID, id) => conversationRow(this, userID, id));
      const isNamed = this.tables.instance.get("") !== undefined;
      this.isNew = !isNamed && [...this.tables.account.firsts()].length === 0;
      if (!isNamed) {
        // What was saved of a damaged file may lack it, and apps show nothing that names another server.
        const instanceId = this.store.messages.namedInstance ?? randomUUID();
        this.store.put("instance", "", "", { instanceId, name });
        this.save();
      }
    } catch (error) {
      this.store.close();
      throw error;
    }
    try {
      tidy(this);
    } catch (error) {
      // Where the data is damaged, the rest still serves.
      logFailure(error, "Not tidied up:");
    }
  }

  get tables(): Store["tables"] {
    return this.store.tables;
  }

  get instance(): Tables["instance"] {
    const instance = this.tables.instance.get("");
    if (!instance) throw new Error("The server has no identity");
    return instance;
  }

  /** The identity that clients see; tests may show another one. */
  get shownInstanceId(): string {
    return this.switches.instanceId ?? this.instance.instanceId;
  }

  account(userID: string): Stored<AccountRow> | undefined {
    return this.tables.account.get(userID);
  }

  /** Puts what has changed into the file, then tells everyone concerned; or else takes it back. */
  save(): void {
    this.#keep();
    const kept = this.#kept;
    this.#kept = [];
    try {
      this.store.save();
    } catch (error) {
      for (const { refuse } of kept) refuse?.(error);
      throw error;
    }
    for (const { tell } of kept) {
      try {
        tell();
      } catch (error) {
        // What can't be told to one is still told to the others.
        logFailure(error);
      }
    }
  }

  /**
   * Makes one change, and answers once it is saved: with all others of this turn of the event loop, since
   * each alone would take the disk as long as all together. One that fails by itself is taken back alone.
   */
  change<Value>(
    run: () => Value,
    answer: (value: Value) => void,
    refuse: (error: unknown) => void,
  ): void {
    this.#keep();
    try {
      const value = run();
      this.#keep(() => answer(value), refuse);
    } catch (error) {
      this.takeBack();
      this.#keep(() => refuse(error), refuse);
    }
    if (!this.store.isUnsaved) this.save();
  }

  /** What has been changed until now stays, whatever fails before it is saved. */
  #keep(answer?: () => void, refuse?: (error: unknown) => void): void {
    this.store.keep();
    const deliver = this.connections.take(this.store.order);
    if (deliver) this.#kept.push({ tell: deliver });
    if (answer) this.#kept.push({ tell: answer, refuse });
  }

  /** For a request that fails half way: nothing of it is kept or told. */
  takeBack(): void {
    this.store.takeBack();
    this.connections.forget();
  }

  /** For a change that nobody asked for: when it can't be made or kept, the server goes on without it. */
  changeIfPossible(run: () => void): void {
    const refuse = (error: unknown) => logFailure(error, "Not kept:");
    this.change(run, () => undefined, refuse);
  }

  /** The same for changes that were made. */
  saveIfPossible(): void {
    if (this.isClosed) return;
    try {
      this.save();
    } catch (error) {
      logFailure(error, "Not kept:");
    }
  }

  close(): void {
    this.leftSignIns.handOver();
    this.saveIfPossible();
    this.isClosed = true;
    for (const connection of this.connections.all()) connection.close();
    this.store.close();
    this.blobs.close();
  }
}

/** At each start: lets go of what has run out, and ends what the last stop interrupted. */
function tidy(hub: Hub): void {
  const { session, media } = hub.tables;
  const now = hub.now();
  for (const [id, , { expiresAt }] of [...session.entries()]) {
    if (expiresAt <= now) hub.store.drop("session", id);
  }
  hub.leftSignIns.takeOver();
  for (const [id] of media.having("processing")) changeMedia(hub, id, { state: "failed" });
  hub.saveIfPossible();
  hub.blobs.removeUnfinished();
  void removeUnusedFiles(hub);
}
