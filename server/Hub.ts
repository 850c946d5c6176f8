import { randomUUID } from "node:crypto";
import { Allowance } from "./Allowance";
import { Connections } from "./Connections";
import { MediaFolder } from "./home/MediaFolder";
import { PasswordTries } from "./home/passwords";
import { tidy } from "./housekeeping";
import { conversationRow } from "./im/conversations";
import { Switches } from "./Switches";
import { Signer } from "./secrets";
import type { AccountRow, Stored, Tables } from "./store/records";
import { Store } from "./store/Store";
import { Turns } from "./Turns";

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
  readonly now: () => number;
  readonly dataDir: string | undefined;
  isClosed = false;

  constructor({ dataDir, name = "Pelio Chat", now = Date.now }: HubOptions = {}) {
    this.dataDir = dataDir;
    this.now = now;
    this.passwordTries = new PasswordTries(now);
    this.allowance = new Allowance(now);
    // A request that waits in the middle of its work leaves nothing unsaved behind: whatever fails
    // meanwhile would take it back.
    this.store = new Store(dataDir, () => process.nextTick(() => this.saveIfPossible()));
    this.blobs = new MediaFolder(dataDir);
    try {
      this.signer = new Signer(dataDir);
      this.connections = new Connections((userID, id) => conversationRow(this, userID, id));
      if (!this.tables.instance.get("")) {
        this.store.put("instance", "", "", { instanceId: randomUUID(), name });
        this.save();
      }
    } catch (error) {
      this.store.close();
      throw error;
    }
    tidy(this);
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
    try {
      this.store.save();
    } catch (error) {
      this.connections.forget();
      throw error;
    }
    this.connections.deliver(this.store.order);
  }

  /** For a request that fails half way: nothing of it is kept or told. */
  takeBack(): void {
    this.store.takeBack();
    this.connections.forget();
  }

  /** For changes that nobody asked for: when they can't be kept, the server goes on without them. */
  saveIfPossible(): void {
    if (this.isClosed) return;
    try {
      this.save();
    } catch (error) {
      console.error("Not kept:", error);
    }
  }

  close(): void {
    this.saveIfPossible();
    this.isClosed = true;
    for (const connection of this.connections.all()) connection.close();
    this.store.close();
    this.blobs.close();
  }
}
