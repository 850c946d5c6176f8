import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
} from "../../../core/messages/chatMessage";
import type { ChatViewValue } from "../../ui/lists/VisibleKeyStore";
import type { MessageMenuTarget } from "./messageActionRules";

/** The row of something just sent, which the list follows until it stands above the composer. */
export interface SentRow {
  readonly id: string;
  /** The list was at its end when the send began: the bubble stays hidden until it is in its place. */
  readonly visibility?: ChatViewValue<boolean> | undefined;
}

export interface FocusTarget {
  readonly id: string;
  /** Shown at the top with its day above it, not in the middle. */
  readonly startsDay: boolean;
}

export interface DatePickerState {
  /** Local midnight of the day that it opened with. */
  readonly day: number;
  readonly busy: boolean;
  readonly failed: boolean;
}

/** What redraws the page of a chat. Everything else that the page remembers is in `ChatPage`. */
export interface ChatState {
  readonly appActive: boolean;
  /** Rises when the app comes back, as the date may have changed. */
  readonly calendarRevision: number;

  readonly historyInitialized: boolean;
  readonly olderCursor: string | undefined;
  readonly bridging: boolean;
  readonly historyLoading: boolean;
  readonly historyFailed: boolean;

  readonly atBottom: boolean;
  readonly listLoaded: boolean;
  readonly listHeight: number;
  readonly pinsHeight: number;
  readonly dockHeight: number;
  /** The height of the rows while they all fit the screen, else 0. */
  readonly fittingHeight: number;
  readonly markReadFailed: boolean;

  readonly menu: MessageMenuTarget | undefined;
  readonly selectMode: boolean;
  /** Client ids of the selected messages with their send times. */
  readonly selection: ReadonlyMap<string, number>;
  readonly highlight: string | undefined;
  /** The message that the list still has to show. */
  readonly focus: FocusTarget | undefined;
  readonly sentRow: SentRow | undefined;
  readonly picker: DatePickerState | undefined;

  readonly removedIds: ReadonlySet<string>;
  readonly deletingIds: ReadonlySet<string>;
  readonly pinTarget: ChatMessage | undefined;
  readonly forwarding: readonly ChatMessage[];
  /** The message that fills the screen. */
  readonly viewer: ImageMessage | AttachmentMessage | undefined;
  readonly toast: string;
}

/** Something lies over the newest messages. */
export const isCovered = ({ menu, viewer, picker, pinTarget, forwarding }: ChatState): boolean =>
  Boolean(menu || viewer || picker || pinTarget || forwarding.length > 0);

export const NOTHING_SELECTED: ReadonlyMap<string, number> = new Map();
export const NO_IDS: ReadonlySet<string> = new Set();

/** A page as it is before anyone touched it. */
export const UNTOUCHED = {
  calendarRevision: 0,
  historyLoading: false,
  historyFailed: false,
  listLoaded: false,
  listHeight: 0,
  pinsHeight: 0,
  // Of a dock with an empty field: rows do not move once it is measured.
  dockHeight: 50,
  fittingHeight: 0,
  markReadFailed: false,
  menu: undefined,
  selectMode: false,
  selection: NOTHING_SELECTED,
  highlight: undefined,
  focus: undefined,
  sentRow: undefined,
  picker: undefined,
  removedIds: NO_IDS,
  deletingIds: NO_IDS,
  pinTarget: undefined,
  forwarding: [],
  viewer: undefined,
  toast: "",
} satisfies Partial<ChatState>;
