import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
} from "../../../../core/messages/chatMessage";
import { useChatPage } from "../../../ui/page/productContext";
import type { ForwardOutcome } from "./ForwardSheet";
import { OwnedMediaViewer } from "./OwnedMediaViewer";

export interface MediaViewerProps {
  readonly message: ImageMessage | AttachmentMessage;
  /** The caller then takes the viewer away. */
  readonly close: () => void;
  /** The viewer has closed itself before. */
  readonly onDelete?: ((message: ChatMessage) => void) | undefined;
  /** The viewer has closed itself before, if there is a target. */
  readonly onForwarded?: ForwardOutcome | undefined;
}

/** One message with media, over the whole page. */
export function MediaViewer(props: MediaViewerProps) {
  const { generation } = useChatPage().snapshot;
  const { scopeKey, clientMsgId } = props.message;
  return <OwnedMediaViewer key={JSON.stringify([generation, scopeKey, clientMsgId])} {...props} />;
}
