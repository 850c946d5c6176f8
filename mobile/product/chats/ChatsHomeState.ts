import type { ChatListFilter } from "../../../core/messages/chats/chatListFilter";
import { Subscribable } from "../../../lib/subscribable";
import { createSearchDraft } from "../../ui/lists/searchDraft";

export interface ChatsHomeValue {
  readonly filter: ChatListFilter;
  /** Where closing an open folder leads. */
  readonly returnFilter: ChatListFilter;
  readonly selecting: boolean;
  readonly selected: ReadonlySet<string>;
  /** The chat whose swipe actions are open. */
  readonly openRow?: string | undefined;
  /** Top edge of the open menu. */
  readonly menuTop?: number | undefined;
}

const NOBODY: ReadonlySet<string> = new Set();

/** What the person has set on the chat list: filter, search, selection, an open row or menu. */
export class ChatsHomeState {
  readonly search = createSearchDraft();
  readonly #value = new Subscribable<ChatsHomeValue>({
    filter: "all",
    returnFilter: "all",
    selecting: false,
    selected: NOBODY,
  });
  #selectionEpoch = 0;

  readonly getSnapshot = this.#value.getSnapshot;
  readonly subscribe = this.#value.subscribe;

  /** Another number means that the selection was begun anew. */
  get selectionEpoch(): number {
    return this.#selectionEpoch;
  }

  readonly showFilter = (filter: ChatListFilter): void => {
    this.search.setText("");
    this.#change({ filter, ...this.#noSelection() });
  };

  readonly openFolder = (folderId: string): void => {
    this.search.setText("");
    const returnFilter = this.getSnapshot().filter;
    this.#change({ filter: folderId, returnFilter, ...this.#noSelection() });
  };

  readonly closeFolder = (): void => this.showFilter(this.getSnapshot().returnFilter);

  /** The open folder is gone. */
  readonly leaveLostFolder = (): void => this.#change({ filter: "all", ...this.#noSelection() });

  readonly setSelecting = (selecting: boolean): void =>
    this.#change({ selecting, menuTop: undefined, ...this.#noSelection() });

  readonly toggleSelected = (id: string): void => {
    const selected = new Set(this.getSnapshot().selected);
    if (!selected.delete(id)) selected.add(id);
    this.#change({ selected });
  };

  /** Leaves the chats selected that an action could not finish. */
  readonly keepSelected = (ids: readonly string[], selecting: boolean): void =>
    this.#change({ selected: new Set(ids), selecting });

  readonly openSwipe = (id: string): void => this.#change({ openRow: id });

  /** Without an id, whatever row is open. */
  readonly closeSwipe = (id?: string): void => {
    const { openRow } = this.getSnapshot();
    if (openRow !== undefined && (id === undefined || id === openRow)) {
      this.#change({ openRow: undefined });
    }
  };

  readonly openMenu = (menuTop: number): void => this.#change({ menuTop });

  readonly closeMenu = (): void => {
    if (this.getSnapshot().menuTop !== undefined) this.#change({ menuTop: undefined });
  };

  #noSelection(): Pick<ChatsHomeValue, "selected"> {
    this.#selectionEpoch += 1;
    const { selected } = this.getSnapshot();
    return { selected: selected.size === 0 ? selected : NOBODY };
  }

  #change(change: Partial<ChatsHomeValue>): void {
    this.#value.publish({ ...this.getSnapshot(), ...change });
  }
}
