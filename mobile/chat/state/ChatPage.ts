import type { TextInput, View } from "react-native";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { PinnedChat } from "../../../core/messages/pins/PinnedChat";
import type { SessionController } from "../../../core/session/SessionController";
import { Subscribable } from "../../../lib/subscribable";
import type { MessageListHandle } from "../../../platform/messageListTypes";
import type { ChatPageValue } from "../../ui/page/contracts";
import type { ChatMemory } from "./ChatMemory";
import { type ChatState, UNTOUCHED } from "./chatState";
import type { ChatTimeline } from "./chatTimeline";
import { followHistory } from "./historyBridge";
import { NEAR_BOTTOM_DISTANCE } from "./readingPosition";

export interface ChatIdentity {
  readonly conversation: ConversationSummary;
  readonly memory: ChatMemory;
  readonly pins: PinnedChat;
  /** The app is in front of the person. */
  readonly isInFront: () => boolean;
}

/**
 * What the parts of one open chat share: the state that redraws the page, and what it must remember
 * without redrawing. One object for each login, chat and memory, so that nothing outlives them.
 */
export class ChatPage {
  readonly conversation: ChatIdentity["conversation"];
  readonly memory: ChatMemory;
  readonly session: SessionController;
  readonly generation: number;
  readonly ownUserId: string;
  readonly isInFront: () => boolean;
  /** The list stood at its end when the page opened. */
  readonly openedAtBottom: boolean;

  /** The newest value of the page around the chat. */
  value: ChatPageValue;
  pins: PinnedChat;
  mounted = false;
  /** The chat's loaded messages, oldest first. */
  messages: readonly ChatMessage[] = [];
  timeline: ChatTimeline | undefined;

  list: MessageListHandle | null = null;
  input: Pick<TextInput, "isFocused" | "focus"> | null = null;
  /** The view that the menu and its anchor are placed in. */
  surface: Pick<View, "measureInWindow"> | null = null;
  contentHeight = 0;
  /** The history around a pin was shown: the list after it does not return to the reader's old place. */
  hasShownWindow = false;
  /** Where rows come out from under the header and the bar of pins. */
  readingLine = 0;
  /** The height that rows can fill between header and composer. */
  rowsSpace = 0;
  /** The person has moved the list since the page opened. */
  dragged = false;
  /** Rises with every drag: a send that began before one is not followed. */
  dragCount = 0;
  /** One drag loads at most one page. */
  pagingArmed = false;

  readonly #state: Subscribable<ChatState>;
  readonly getSnapshot: () => ChatState;
  readonly subscribe: (listener: () => void) => () => void;

  constructor({ conversation, memory, pins, isInFront }: ChatIdentity, value: ChatPageValue) {
    this.conversation = conversation;
    this.memory = memory;
    this.pins = pins;
    this.isInFront = isInFront;
    this.value = value;
    this.session = value.session;
    this.generation = value.snapshot.generation;
    this.ownUserId = value.user.openImUserId;
    followHistory(memory, value.session.historyEpoch(conversation.recipient));
    this.openedAtBottom = memory.offset <= NEAR_BOTTOM_DISTANCE;
    this.#state = new Subscribable<ChatState>({
      ...UNTOUCHED,
      appActive: isInFront(),
      historyInitialized: memory.initialized,
      olderCursor: memory.cursor,
      bridging: memory.historyBridge !== undefined,
      atBottom: this.openedAtBottom,
    });
    this.getSnapshot = this.#state.getSnapshot;
    this.subscribe = this.#state.subscribe;
  }

  /** Publishes only real changes. */
  change(change: Partial<ChatState>): void {
    const state: Readonly<Record<string, unknown>> = { ...this.getSnapshot() };
    const isChange = Object.entries(change).some(([field, value]) => state[field] !== value);
    if (isChange) this.#state.publish({ ...this.getSnapshot(), ...change });
  }

  /** The person can see this page, of the login that it was opened in. */
  get isShown(): boolean {
    return (
      this.mounted &&
      this.value.active &&
      this.value.session === this.session &&
      this.session.snapshot.generation === this.generation &&
      this.isInFront()
    );
  }

  /** Shown, and the session takes calls. */
  get isLive(): boolean {
    return this.isShown && this.value.ready && this.session.snapshot.phase === "ready";
  }

  get hasInputFocus(): boolean {
    return this.input?.isFocused() ?? false;
  }

  get hasPinnedWindow(): boolean {
    return this.pins.getSnapshot().window !== undefined;
  }

  /** Returns the function that ends the highlight early. */
  highlightFor(clientMsgId: string, milliseconds: number): () => void {
    this.change({ highlight: clientMsgId });
    const end = () => {
      clearTimeout(timer);
      if (this.getSnapshot().highlight === clientMsgId) this.change({ highlight: undefined });
    };
    const timer = setTimeout(end, milliseconds);
    return end;
  }

  /** Pages the stretch of history around a pin until it fills the screen. */
  fillPinnedWindow(): void {
    const { window, busy, historyError } = this.pins.getSnapshot();
    if (!window || busy || historyError || !this.isLive) return;
    if (window.begin > 1) void this.pins.more("older");
    else if (window.end < window.maxSequence) void this.pins.more("newer");
  }
}
