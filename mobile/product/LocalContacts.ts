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
  /** The file has been read. */
  isLoaded: boolean;
  /** Changes that are not in the file yet. */
  unsaved: Change[];
}

const nobody: LocalContactsState = {
  deletedFriends: new Set(),
  dismissedFriendRequests: new Set(),
};

/**
 * Deleted friends and dismissed requests of the signed-in account. All windows share one file: each change is made in
 * what it holds by then.
 */
export class LocalContacts {
  readonly #doors: ContactFileDoors & { readonly otherWindows: OtherWindowsDoor };
  /** One change of the file after another. */
  readonly #queue = new SerialQueue();
  readonly #state = new Subscribable(nobody);
  #account: Account = { scopeKey: undefined, isLoaded: false, unsaved: [] };

  constructor(doors: ContactFileDoors & { readonly otherWindows: OtherWindowsDoor }) {
    this.#doors = doors;
  }

  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;

  /** Begins anew with what is stored for the account. */
  open(scopeKey: string | undefined): void {
    this.#account = { scopeKey, isLoaded: false, unsaved: [] };
    this.#state.publish({ ...nobody });
    this.#update();
  }

  /** Shows what other windows of the account change. Returns the function that ends it. */
  readonly followOthers = (): (() => void) =>
    this.#doors.otherWindows.subscribe((news) => {
      if (news.kind === "contacts" && news.scopeKey === this.#account.scopeKey) this.#update();
    });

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
    const { isLoaded, unsaved } = this.#account;
    const next = change(this.getSnapshot());
    if (isLoaded && next === this.getSnapshot()) return;
    unsaved.push(change);
    this.#state.publish(next);
    this.#update();
  }

  /** Brings the file and what is shown to the same state. What can't be written waits for the next change. */
  #update(): void {
    const account = this.#account;
    const { scopeKey, unsaved } = account;
    if (scopeKey === undefined) return;
    void this.#queue.run(async () => {
      const stored = await this.#read(scopeKey);
      const count = unsaved.length;
      const next = applied(unsaved, stored);
      const isSaved = next === stored || (await this.#write(scopeKey, next));
      account.isLoaded = true;
      const shown = applied(unsaved.slice(count), next);
      if (isSaved) unsaved.splice(0, count);
      if (account === this.#account && !isSame(shown, this.getSnapshot())) {
        this.#state.publish(shown);
      }
    });
  }

  async #read(scopeKey: string): Promise<LocalContactsState> {
    const stored = await readContactLocalState(this.#doors, scopeKey);
    return {
      deletedFriends: new Set(stored.deletedFriends),
      dismissedFriendRequests: new Set(stored.dismissedRequests),
    };
  }

  async #write(scopeKey: string, state: LocalContactsState): Promise<boolean> {
    const isWritten = await writeContactLocalState(this.#doors, scopeKey, {
      deletedFriends: [...state.deletedFriends],
      dismissedRequests: [...state.dismissedFriendRequests],
    });
    if (isWritten) this.#doors.otherWindows.tell({ kind: "contacts", scopeKey });
    return isWritten;
  }
}

const applied = (changes: readonly Change[], state: LocalContactsState) =>
  changes.reduce((changed, change) => change(changed), state);

function isSame(a: LocalContactsState, b: LocalContactsState): boolean {
  const textOf = (state: LocalContactsState) =>
    JSON.stringify([[...state.deletedFriends], [...state.dismissedFriendRequests]]);
  return textOf(a) === textOf(b);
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
