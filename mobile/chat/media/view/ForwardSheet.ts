import { type ComponentType, createContext } from "react";
import type { ChatMessage } from "../../../../core/messages/chatMessage";
import type { ConversationSummary } from "../../../../core/messages/chats/ConversationSummary";
import type { ForwardResult } from "../../../../core/session/forwarding";

/** There is no target when the sheet had closed before: the person has gone on, and is led nowhere. */
export type ForwardOutcome = (
  target: ConversationSummary | undefined,
  title: string,
  result: ForwardResult,
) => void;

export interface ForwardSheetProps {
  readonly messages: readonly ChatMessage[];
  /** The chat that the messages are from. */
  readonly currentConversationId: string;
  /** The sheet has gone without a result. */
  readonly onClose: () => void;
  /** The person has gone back while the messages are on their way. */
  readonly onLeft?: (() => void) | undefined;
  readonly onCompleted: ForwardOutcome;
}

/** The sheet that asks where messages go. It is built of rooms above this one, so the app hands it down. */
export const ForwardSheet = createContext<ComponentType<ForwardSheetProps> | undefined>(undefined);
