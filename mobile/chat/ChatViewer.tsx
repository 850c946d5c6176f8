import { useEffect } from "react";
import type { AttachmentMessage, ChatMessage, ImageMessage } from "../../core/messages/chatMessage";
import { MediaViewer, type MediaViewerProps } from "./media/view/MediaViewer";
import type { ChatPage } from "./state/ChatPage";
import type { ChatState } from "./state/chatState";
import { findMessageNearTime } from "./state/messageActionRules";
import { useVoicePlayback } from "./voice/VoicePlaybackProvider";

export interface ChatViewerProps extends Pick<MediaViewerProps, "onDelete" | "onForwarded"> {
  readonly page: ChatPage;
  readonly viewer: ChatState["viewer"];
  readonly shown: readonly ChatMessage[];
  /** The chat is the page in front, and its media may be seen. The viewer itself follows the app to the back. */
  readonly active: boolean;
}

/** One message over the whole page, as long as it is there and may be seen. */
export function ChatViewer({ page, viewer, shown, active, ...events }: ChatViewerProps) {
  const message =
    viewer &&
    findMessageNearTime(
      shown,
      viewer.sentAtMs,
      ({ clientMsgId }) => clientMsgId === viewer.clientMsgId,
    );
  const isOver = viewer !== undefined && (!active || !message || !hasMedia(message));
  useEffect(() => {
    if (isOver) page.change({ viewer: undefined });
  }, [page, isOver]);
  const playback = useVoicePlayback()?.playback;
  const isFilm = message?.kind === "attachment" && message.attachment.kind === "video";
  // Otherwise both would be heard.
  useEffect(() => {
    if (isFilm) playback?.pause();
  }, [isFilm, playback]);
  if (!active || !message || !hasMedia(message)) return null;
  return (
    <MediaViewer message={message} close={() => page.change({ viewer: undefined })} {...events} />
  );
}

const hasMedia = (message: ChatMessage): message is ImageMessage | AttachmentMessage =>
  message.kind === "image" || message.kind === "attachment";
