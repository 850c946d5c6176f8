import { randomUUID } from "node:crypto";
import { Connections } from "./Connections";
import { tidy } from "./housekeeping";
import { conversationRow } from "./im/conversations";
import { Switches } from "./Switches";
import { Signer } from "./secrets";
import { type Blobs, openBlobs } from "./store/Blobs";
import type { AccountRow, Stored, Tables } from "./store/records";
import { Store } from "./store/Store";

export interface HubOptions {
  /** Where everything is kept; without it the server forgets all at its end. */
  dataDir?: string;
  name?: string;
  now?: () => number;
}

/** The state that every operation of the server works on. */
export class Hub {
  readonly store: Store;
  readonly blobs: Blobs;
  readonly signer: Signer;
  readonly connections: Connections;
  readonly switches = new Switches();
  readonly now: () => number;
  readonly dataDir: string | undefined;
  isClosed = false;

  constructor({ dataDir, name = "Pelio Chat", now = Date.now }: HubOptions = {}) {
    this.dataDir = dataDir;
    this.now = now;
    this.store = new Store(dataDir);
    this.blobs = openBlobs(dataDir);
    this.signer = new Signer(dataDir);
    this.connections = new Connections((userID, id) => conversationRow(this, userID, id));
    if (!this.tables.instance.get("")) {
      this.store.put("instance", "", "", { instanceId: randomUUID(), name });
    }
    tidy(this);
    this.save();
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

  /** Puts what has changed into the file, then tells everyone concerned. */
  save(): void {
    this.store.save();
    this.connections.deliver(this.store.order);
  }

  close(): void {
    this.isClosed = true;
    for (const connection of this.connections.all()) connection.close();
    this.store.close();
  }
}
