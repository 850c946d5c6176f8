import { SerialQueue } from "../../lib/serialQueue";
import { Subscribable } from "../../lib/subscribable";
import type { OtherWindowsDoor } from "../../platform/otherWindowsDoor";
import {
  type ContactFileDoors,
  MAX_LOCAL_CONTACTS,
  readContactLocalState,
  writeContactLocalState,
} from "./localContactsFile";

export interface LocalContactsState {
  readonly deletedFriends: ReadonlySet<string>;
  /** Keys of friend requests that were taken off the list. */
  readonly dismissedFriendRequests: ReadonlySet<string>;
}

type Change = (state: LocalContactsState) => LocalContactsState;

interface Account {
  readonly scopeKey: string | undefined;
  state: LocalContactsState;
  /** Changes made while the file is being read. */
  early: Change[] | undefined;
}

const nobody: LocalContactsState = {
  deletedFriends: new Set(),
  dismissedFriendRequests: new Set(),
};

/** Deleted friends and dismissed requests of the signed-in account; every change is written down. */
export class LocalContacts {
  readonly #doors: ContactFileDoors & { readonly otherWindows: OtherWindowsDoor };
  /** One file operation after another, so that the last change is the last one written. */
  readonly #queue = new SerialQueue();
  readonly #state = new Subscribable(nobody);
  #account: Account = { scopeKey: undefined, state: nobody, early: undefined };

  constructor(doors: ContactFileDoors & { readonly otherWindows: OtherWindowsDoor }) {
    this.#doors = doors;
  }

  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;

  /** Begins anew with what is stored for the account. */
  open(scopeKey: string | undefined): void {
    this.#account = { scopeKey, state: nobody, early: undefined };
    this.#state.publish({ ...nobody });
    this.#load();
  }

  /** Shows what other windows of the account change. Returns the function that ends it. */
  readonly followOthers = (): (() => void) =>
    this.#doors.otherWindows.subscribe((news) => {
      if (news.kind === "contacts" && news.scopeKey === this.#account.scopeKey) this.#load();
    });

  #load(): void {
    const account = this.#account;
    const { scopeKey } = account;
    if (scopeKey === undefined || account.early) return;
    account.early = [];
    void this.#queue.run(async () => {
      const loaded = await this.#read(scopeKey);
      const early = account.early ?? [];
      account.early = undefined;
      account.state = early.reduce<LocalContactsState>((state, change) => change(state), loaded);
      if (account === this.#account) this.#state.publish(account.state);
      if (account.state !== loaded) await this.#write(scopeKey, account.state);
    });
  }

  readonly markDeletedFriend = (userId: string): void =>
    this.#change((state) => withEntry(state, "deletedFriends", userId));

  readonly unmarkDeletedFriend = (userId: string): void =>
    this.reconcileLoadedFriends([{ userId }]);

  /** Whoever is in a list of friends is a friend again. */
  readonly reconcileLoadedFriends = (friends: readonly { readonly userId: string }[]): void =>
    this.#change((state) => {
      const found = friends.filter(({ userId }) => state.deletedFriends.has(userId));
      if (found.length === 0) return state;
      const deletedFriends = new Set(state.deletedFriends);
      for (const { userId } of found) deletedFriends.delete(userId);
      return { ...state, deletedFriends };
    });

  readonly dismissFriendRequest = (key: string): void =>
    this.#change((state) => withEntry(state, "dismissedFriendRequests", key));

  #change(change: Change): void {
    const account = this.#account;
    const next = change(account.state);
    account.early?.push(change);
    if (next === account.state) return;
    account.state = next;
    this.#state.publish(next);
    const { scopeKey } = account;
    if (account.early || scopeKey === undefined) return;
    // All of it: what could not be written before goes with it.
    void this.#queue.run(() => this.#write(scopeKey, account.state));
  }

  async #read(scopeKey: string): Promise<LocalContactsState> {
    const stored = await readContactLocalState(this.#doors, scopeKey);
    return {
      deletedFriends: new Set(stored.deletedFriends),
      dismissedFriendRequests: new Set(stored.dismissedRequests),
    };
  }

  async #write(scopeKey: string, state: LocalContactsState): Promise<void> {
    await writeContactLocalState(this.#doors, scopeKey, {
      deletedFriends: [...state.deletedFriends],
      dismissedRequests: [...state.dismissedFriendRequests],
    });
    this.#doors.otherWindows.tell({ kind: "contacts", scopeKey });
  }
}

/** The oldest entries make room for the newest. */
function withEntry(
  state: LocalContactsState,
  list: keyof LocalContactsState,
  entry: string,
): LocalContactsState {
  if (state[list].has(entry)) return state;
  return { ...state, [list]: new Set([...state[list], entry].slice(-MAX_LOCAL_CONTACTS)) };
}
