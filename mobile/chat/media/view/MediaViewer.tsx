import type {
  AttachmentMessage,
  ChatMessage,
  ConversationSummary,
  ForwardResult,
  ImageMessage,
} from "../../../../core/index";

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

/** The place for one message with media, over the whole page. Nothing opens it as long as it shows nothing. */
export function MediaViewer(_props: MediaViewerProps) {
  return null;
}
