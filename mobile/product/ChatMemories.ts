import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import { findSnapshotConversation } from "../../core/messages/chats/snapshotConversations";
import type { SessionController } from "../../core/session/SessionController";
import type { SessionPhase, SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { readNativeGroupProfile } from "../../core/social/workflows/profilePreviews";
import { Listeners } from "../../lib/subscribable";
import type { AppStateDoor } from "../../platform/doors";
import type { ChatMemory } from "../chat/state/ChatMemory";
import {
  FIRST_HISTORY_PAGE,
  followHistory,
  forgetHistory,
  initialHistoryPage,
  interruptCachedHistories,
} from "../chat/state/historyBridge";
import {
  type KeptDraft,
  NativeDraftStore,
  nativeReplySources,
} from "../chat/state/NativeDraftStore";
import { NativeMediaDraftStore } from "../chat/state/NativeMediaDraftStore";

type Session = Pick<
  SessionController,
  "snapshot" | "subscribe" | "loadHistory" | "historyEpoch" | "getGroupDetails"
>;
type DisposeSelection = Parameters<NativeMediaDraftStore["releaseSentGifs"]>[0];

export interface ChatMemoryDevice {
  readonly appState: AppStateDoor;
  readonly disposeSelection: DisposeSelection;
  readonly log: (line: string) => void;
}

/**
 * What the chats of an account keep while somebody is signed in to it. What they are making also waits for the next
 * sign-in, when this one ends by itself.
 */
export class ChatMemories {
  readonly #memories = new Map<string, ChatMemory>();
  readonly #device: ChatMemoryDevice;
  #scopeKey: string | undefined;
  /** How often history may have been missed: what was being read before is no first page any more. */
  #interruptions = 0;
  /** Of what is being written, in any chat. */
  readonly draftChanges = new Listeners();

  constructor(device: ChatMemoryDevice) {
    this.#device = device;
  }

  /** Somebody has signed in. They find nothing that another account has left. */
  enter(scopeKey: string): void {
    if (scopeKey !== this.#scopeKey) this.forget();
    this.#scopeKey = scopeKey;
  }

  of(conversationId: string): ChatMemory {
    const known = this.#memories.get(conversationId);
    if (known) return known;
    const drafts = new NativeDraftStore();
    // Both end with the account.
    void drafts.subscribe(() => this.draftChanges.notify());
    const memory: ChatMemory = {
      drafts,
      media: new NativeMediaDraftStore(),
      edits: new Map(),
      offset: 0,
      initialized: false,
    };
    this.#memories.set(conversationId, memory);
    return memory;
  }

  /** What is being written, by chat. A text on its way is the messaging client's. */
  drafts(): (readonly [conversationId: string, draft: KeptDraft])[] {
    return [...this.#memories].flatMap(([id, { drafts }]) => {
      const { pending: _pending, ...draft } = drafts.getSnapshot();
      const isEmpty = draft.text === "" && !draft.reply && draft.recoveries.length === 0;
      return isEmpty ? [] : [[id, draft] as const];
    });
  }

  /** Forgets the history of a chat. What is being written stays. */
  clear(conversationId: string): void {
    const memory = this.#memories.get(conversationId);
    if (!memory) return;
    forgetHistory(memory);
    memory.previews = undefined;
  }

  /** Reads the newest messages of a chat that is likely to be opened. Never fails. */
  async prepare(session: Session, conversationId: string): Promise<void> {
    if (!this.#canRead(session.snapshot.phase)) return;
    const memory = this.of(conversationId);
    const row = findSnapshotConversation(session.snapshot.conversations, conversationId);
    if (row) followHistory(memory, session.historyEpoch(row.recipient));
    if (memory.initialized || memory.historyBridge) return;
    const { generation, recoveryRevision } = session.snapshot;
    const interruptions = this.#interruptions;
    try {
      const page = await initialHistoryPage(memory, () =>
        session.loadHistory({ conversationId, limit: FIRST_HISTORY_PAGE }),
      );
      const { snapshot } = session;
      const isCurrent =
        interruptions === this.#interruptions &&
        this.#canRead(snapshot.phase) &&
        snapshot.generation === generation &&
        snapshot.recoveryRevision === recoveryRevision;
      if (!isCurrent || memory.historyBridge) return;
      memory.initialized = true;
      memory.cursor = page.nextCursor;
      memory.recoveryRevision = recoveryRevision;
    } catch {
      // The chat reads its history itself when it opens, and tells what is wrong.
    }
  }

  /** Begins to read the group of a chat that is about to open. */
  expectGroup(session: Session, { id, recipient }: ConversationSummary): void {
    const { phase, generation, groupsRevision, recoveryRevision } = session.snapshot;
    if (recipient.kind !== "group" || !this.#canRead(phase)) return;
    this.of(id).entryGroup = {
      owner: JSON.stringify([id, generation, groupsRevision, recoveryRevision]),
      read: readNativeGroupProfile(session, recipient.id).catch(() => undefined),
    };
  }

  /** Keeps the memories true while the session and the app go on; returns the function that ends it. */
  follow(session: Session): () => void {
    let previous = session.snapshot;
    const unsubscribe = session.subscribe((snapshot) => {
      const before = previous;
      previous = snapshot;
      this.#followChange(before, snapshot);
    });
    const stop = this.#device.appState.subscribe((active) => {
      if (active) {
        this.#sendMedia();
        return;
      }
      this.#forgetReadings();
      this.#interrupt(session.snapshot);
    });
    // The connection may have been quicker than the drawing of the app.
    if (previous.phase === "ready") this.#sendMedia();
    return () => {
      unsubscribe();
      stop();
      this.#interruptions += 1;
    };
  }

  /** Something is on its way that a closed page would lose. */
  get hasUnsentMedia(): boolean {
    return [...this.#memories.values()].some(({ media }) => media.getSnapshot() !== undefined);
  }

  /** The sign-in has ended. Only what was being made is kept, until it is forgotten. */
  leave(): void {
    for (const [id, { drafts, media, edits }] of this.#memories) {
      media.sender?.leave();
      media.releaseSentGifs(this.#device.disposeSelection);
      this.#memories.set(id, { drafts, media, edits, offset: 0, initialized: false });
    }
  }

  /** Gives back what unsent media holds on the device. */
  forget(): void {
    const { disposeSelection, log } = this.#device;
    for (const { media } of this.#memories.values()) {
      try {
        media.sender?.leave();
        for (const selection of media.selections()) disposeSelection(selection);
        media.clear();
        media.releaseSentGifs(disposeSelection);
      } catch {
        log("MOBILE-MEDIA-CLEANUP: cached selection cleanup was not confirmed.");
      }
    }
    this.#memories.clear();
  }

  #canRead(phase: SessionPhase): boolean {
    return phase === "ready" && this.#device.appState.isActive();
  }

  #followChange(before: SessionSnapshot, after: SessionSnapshot): void {
    const changed = (...fields: (keyof SessionSnapshot)[]) =>
      fields.some((field) => before[field] !== after[field]);
    if (changed("phase", "generation", "groupsRevision", "recoveryRevision")) {
      this.#forgetReadings();
    }
    if (before.phase === "ready" && after.phase !== "ready") this.#interrupt(before);
    if (before.phase !== "ready" && after.phase === "ready") this.#sendMedia();
    // A new login begins with no messages: none of them is gone.
    if (!changed("generation") && changed("messageDeletionRevision")) {
      const sources = ({ messages, scope }: SessionSnapshot) =>
        nativeReplySources(messages, scope?.scopeKey ?? "");
      const [wasThere, isThere] = [sources(before), sources(after)];
      for (const { drafts } of this.#memories.values()) {
        drafts.clearUnavailableReplies((reply) => !wasThere(reply) || isThere(reply));
      }
    }
  }

  /** Photos and films go on, whichever chat is open. */
  #sendMedia(): void {
    for (const { media } of this.#memories.values()) media.sender?.resume();
  }

  #forgetReadings(): void {
    for (const memory of this.#memories.values()) {
      memory.entryGroup = undefined;
      memory.previews = undefined;
    }
  }

  #interrupt({ messages }: SessionSnapshot): void {
    this.#interruptions += 1;
    interruptCachedHistories(this.#memories, messages);
  }
}
