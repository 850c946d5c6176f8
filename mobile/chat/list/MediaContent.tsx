import { type ReactNode, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { useVisibleKey } from "../../ui/lists/rowVisibility";
import { MediaBubble } from "../media/view/MediaBubble";
import type { MediaDraft } from "../state/NativeMediaDraftStore";
import { VoiceBubble } from "../voice/VoiceBubble";
import { LocalGif } from "./LocalGif";
import type { MessageContentProps } from "./MessageContent";

export interface MediaContentProps extends MessageContentProps {
  /** The time and the receipt. */
  readonly footer: ReactNode;
}

/** The picture, the recording or the file of a row. */
export function MediaContent(props: MediaContentProps) {
  const { message, rowId, localGif, mediaReadable, showActions, footer, events } = props;
  const { rtl } = useLocale();
  const [missing, setMissing] = useState<MediaDraft>();
  const visible = useVisibleKey(props.visibleStore, localGif ? rowId : message.clientMsgId);
  if (message.kind === "voice-upload") {
    return (
      <VoiceBubble
        draft={message.draft}
        rowId={rowId}
        allowed={mediaReadable}
        onLongPress={showActions}
        footer={footer}
      />
    );
  }
  if (message.kind === "attachment" && message.attachment.kind === "voice") {
    return (
      <VoiceBubble
        message={message}
        rowId={rowId}
        allowed={mediaReadable}
        onLongPress={showActions}
        footer={footer}
      />
    );
  }
  const isFile = message.kind === "attachment" && message.attachment.kind === "file";
  return (
    <View>
      {localGif && localGif !== missing ? (
        <LocalGif
          draft={localGif}
          allowed={mediaReadable && props.active}
          visible={visible}
          onMissing={() => setMissing(localGif)}
        />
      ) : message.kind === "image" || message.kind === "attachment" ? (
        <MediaBubble
          message={message}
          allowed={mediaReadable}
          visible={visible}
          onOpen={() => events.current.viewer(message)}
          onLongPress={showActions}
        />
      ) : null}
      {isFile ? (
        footer
      ) : (
        <View style={[styles.chip, rtl ? styles.left : styles.right]}>{footer}</View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  chip: {
    position: "absolute",
    bottom: 6,
    paddingHorizontal: 7,
    paddingVertical: 2,
    borderRadius: 10,
    backgroundColor: "#00000080",
  },
  left: { left: 6 },
  right: { right: 6 },
});
