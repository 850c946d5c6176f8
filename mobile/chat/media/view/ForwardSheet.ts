import { type ComponentType, createContext } from "react";
import type { ChatMessage } from "../../../../core/messages/chatMessage";
import type { ConversationSummary } from "../../../../core/messages/chats/ConversationSummary";
import type { ForwardResult } from "../../../../core/session/forwarding";

export interface ForwardSheetProps {
  readonly messages: readonly ChatMessage[];
  /** The chat that the messages are from. */
  readonly currentConversationId: string;
  /** The sheet has gone without a result. */
  readonly onClose: () => void;
  readonly onCompleted: (target: ConversationSummary, title: string, result: ForwardResult) => void;
}

/** The sheet that asks where messages go. It is built of rooms above this one, so the app hands it down. */
export const ForwardSheet = createContext<ComponentType<ForwardSheetProps> | undefined>(undefined);
