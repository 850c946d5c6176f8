import type { SessionController } from "../../../core/session/SessionController";
import { PERMANENT_GROUP_MUTE_END_MS } from "../../../core/social/groupMembers";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { nativeProfilePreview } from "../../../core/social/workflows/ProfilePreviewCache";
import { readNativeGroupProfile } from "../../../core/social/workflows/profilePreviews";
import { Subscribable } from "../../../lib/subscribable";

export interface GroupDetailsState {
  readonly details?: GroupDetails | undefined;
  readonly loading: boolean;
  /** What the last successful read was made for. */
  readonly readFor?: string | undefined;
  readonly failure?: { readonly readFor: string; readonly cause: unknown } | undefined;
  /** Renewed with every reading, and when the account's own mute ends. */
  readonly now: number;
}

type ReadingSession = Pick<SessionController, "snapshot" | "getGroupDetails">;

const MUTE_MARGIN_MS = 10;
const MAX_TIMER_MS = 2_147_483_647;

/**
 * Keeps the details of one group fresh for one screen. The screen names the circumstances it is drawn under;
 * a reading counts only while they last.
 */
export class GroupDetailsReader {
  readonly #session: ReadingSession;
  readonly #groupId: string;
  readonly #isCurrent: () => boolean;
  readonly #state: Subscribable<GroupDetailsState>;
  /** The present circumstances; absent while the screen is gone or must not read. */
  #identity: string | undefined;
  /** Rises whenever a running read must be ignored. */
  #turn = 0;
  #muteTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(session: ReadingSession, groupId: string, isCurrent: () => boolean) {
    this.#session = session;
    this.#groupId = groupId;
    this.#isCurrent = isCurrent;
    this.#state = new Subscribable<GroupDetailsState>({
      details: nativeProfilePreview(session).groups.get(groupId),
      loading: false,
      now: Date.now(),
    });
  }

  readonly getSnapshot = (): GroupDetailsState => this.#state.getSnapshot();
  readonly subscribe = (listener: () => void): (() => void) => this.#state.subscribe(listener);

  /** Begins to read under new circumstances, when they allow it. Returns the function that ends it. */
  enter(identity: string, isReadable: boolean): () => void {
    this.#turn += 1;
    this.#identity = isReadable && this.#groupId !== "" ? identity : undefined;
    this.#change({ loading: false, readFor: undefined, failure: undefined });
    this.#awaitMuteEnd();
    void this.refresh(identity);
    return () => {
      this.#turn += 1;
      this.#identity = undefined;
      clearTimeout(this.#muteTimer);
    };
  }

  /** Whether these are the present circumstances, and reading is allowed. */
  isLatest(identity: string): boolean {
    return identity === this.#identity;
  }

  /** Whether the details were read under these very circumstances. */
  isFresh(identity: string): boolean {
    return this.isLatest(identity) && this.getSnapshot().readFor === identity;
  }

  async refresh(identity: string): Promise<GroupDetails | undefined> {
    if (!this.isLatest(identity) || !this.#isCurrent()) return undefined;
    this.#turn += 1;
    const turn = this.#turn;
    const counts = () => turn === this.#turn && this.#isCurrent();
    this.#change({ loading: true, readFor: undefined, failure: undefined });
    try {
      const details = await readNativeGroupProfile(this.#session, this.#groupId);
      if (!counts()) return undefined;
      this.#change({ details, loading: false, readFor: identity, now: Date.now() });
      this.#awaitMuteEnd();
      return details;
    } catch (cause) {
      if (counts()) this.#change({ loading: false, failure: { readFor: identity, cause } });
      return undefined;
    }
  }

  /** The end of a mute is no event of the service: the clock tells it. */
  #awaitMuteEnd(): void {
    clearTimeout(this.#muteTimer);
    const identity = this.#identity;
    const end = this.getSnapshot().details?.selfMember?.muteUntilMs;
    const remaining = (end ?? 0) - Date.now();
    const endsLater = end !== undefined && end !== PERMANENT_GROUP_MUTE_END_MS && remaining >= 0;
    if (identity === undefined || !endsLater) return;
    this.#muteTimer = setTimeout(
      () => {
        this.#change({ now: Date.now() });
        // A mute longer than the longest timer goes on.
        this.#awaitMuteEnd();
        void this.refresh(identity);
      },
      Math.min(remaining + MUTE_MARGIN_MS, MAX_TIMER_MS),
    );
  }

  #change(change: Partial<GroupDetailsState>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }
}
