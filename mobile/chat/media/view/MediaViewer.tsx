import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
} from "../../../../core/messages/chatMessage";
import type { ConversationSummary } from "../../../../core/messages/chats/ConversationSummary";
import type { ForwardResult } from "../../../../core/session/forwarding";
import { useChatPage } from "../../../ui/page/productContext";
import { OwnedMediaViewer } from "./OwnedMediaViewer";

export interface MediaViewerProps {
  readonly message: ImageMessage | AttachmentMessage;
  /** The caller then takes the viewer away. */
  readonly close: () => void;
  /** The viewer has closed itself before. */
  readonly onDelete?: ((message: ChatMessage) => void) | undefined;
  /** The viewer has closed itself before. */
  readonly onForwarded?:
    | ((target: ConversationSummary, title: string, result: ForwardResult) => void)
    | undefined;
}

/** One message with media, over the whole page. */
export function MediaViewer(props: MediaViewerProps) {
  const { generation } = useChatPage().snapshot;
  const { scopeKey, clientMsgId } = props.message;
  return <OwnedMediaViewer key={JSON.stringify([generation, scopeKey, clientMsgId])} {...props} />;
}
