import { Subscribable } from "../../../lib/subscribable";
import { isGroupMemberPageChanged } from "../../kernel/CoreError";
import type { GroupMember, GroupMemberPage, GroupMembersRequest } from "../groupMembers";
import { isGroupReadRaceError, readSettled } from "../groupReadRaces";
import { memberListChanged } from "./serverMemberSearch";

export interface GroupMentionSearchSnapshot {
  /** The caller's name for the search. */
  readonly key?: string | undefined;
  readonly items: readonly GroupMember[];
  readonly loading: boolean;
  readonly nextCursor?: string | undefined;
  readonly error?: unknown;
}

const PAGE = 20;
const MAX_ITEMS = 100;
const EMPTY: GroupMentionSearchSnapshot = { items: [], loading: false };

/** The members offered while a mention is being typed. */
export class GroupMentionSearch {
  readonly #read: (request: GroupMembersRequest) => Promise<GroupMemberPage>;
  readonly #state = new Subscribable(EMPTY);
  #request: GroupMembersRequest | undefined;
  /** Rises whenever the answer of a running read must be dropped. */
  #epoch = 0;

  constructor(read: (request: GroupMembersRequest) => Promise<GroupMemberPage>) {
    this.#read = read;
  }

  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;

  readonly more = async (): Promise<void> => {
    if (this.getSnapshot().nextCursor !== undefined) await this.load(true);
  };

  /** Reads the page that failed again. */
  readonly retry = (): Promise<void> => this.load(this.getSnapshot().nextCursor !== undefined);

  publish(snapshot: GroupMentionSearchSnapshot): void {
    this.#state.publish(snapshot);
  }

  clear(): void {
    this.#epoch += 1;
    this.#request = undefined;
    this.publish({ ...EMPTY });
  }

  async search(key: string, groupId: string, query: string): Promise<void> {
    this.#epoch += 1;
    this.#request = { groupId, limit: PAGE, ...(query.trim() !== "" && { query }) };
    this.publish({ ...EMPTY, key });
    await this.load(false);
  }

  async load(more: boolean): Promise<void> {
    const epoch = this.#epoch;
    const request = this.#request;
    const noted = this.getSnapshot();
    if (!request || noted.loading) return;
    const cursor = more ? noted.nextCursor : undefined;
    this.publish({ ...noted, loading: true, error: undefined });
    try {
      const page = await readSettled(() =>
        this.#read(cursor === undefined ? request : { ...request, cursor }),
      );
      if (epoch !== this.#epoch) return;
      const found = new Map((more ? noted.items : []).map((member) => [member.userId, member]));
      for (const member of page.items) found.set(member.userId, member);
      this.publish({
        key: noted.key,
        items: [...found.values()].slice(-MAX_ITEMS),
        loading: false,
        nextCursor: page.nextCursor,
      });
    } catch (failure) {
      if (epoch !== this.#epoch) return;
      // Pages of a changed list don't fit together: the next read starts over.
      const isChanged = isGroupMemberPageChanged(failure) || isGroupReadRaceError(failure);
      this.publish(
        isChanged
          ? { ...EMPTY, key: noted.key, error: memberListChanged() }
          : { ...noted, loading: false, error: failure },
      );
    }
  }
}
