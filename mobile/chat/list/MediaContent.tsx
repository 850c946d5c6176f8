import { type ReactNode, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useVisibleKey } from "../../ui/lists/rowVisibility";
import { useBubbleWindowMetric } from "../../ui/lists/windowMetric";
import { MediaBubble } from "../media/view/MediaBubble";
import type { MediaDraft } from "../state/NativeMediaDraftStore";
import { VoiceBubble } from "../voice/VoiceBubble";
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

interface LocalGifProps {
  readonly draft: MediaDraft;
  /** Media of this chat may be shown now. */
  readonly allowed: boolean;
  readonly visible: boolean;
  /** The device has the file no longer. */
  readonly onMissing: () => void;
}

/** An own GIF, drawn from the device: no download, and no flicker while it is being sent. */
function LocalGif({ draft, allowed, visible, onMissing }: LocalGifProps) {
  const windowWidth = useBubbleWindowMetric("width");
  const [measured, setMeasured] = useState(1);
  const { selection, resource } = draft;
  const sent = resource?.kind === "attachment" ? resource.value : undefined;
  const ratio = sent && "width" in sent ? sent.width / sent.height : measured;
  const source = "uri" in selection ? selection.uri : selection.bundle.source;
  const width = Math.min(184, 0.7 * windowWidth, 220 * ratio);
  return (
    <NativeImage
      source={allowed ? source : undefined}
      style={{ width, height: width / ratio }}
      fit="fill"
      animated={visible}
      manageAnimation
      memoryCache
      recyclingKey={draft.clientUploadId}
      onError={onMissing}
      onLoad={(size) => setMeasured(size.width / size.height)}
    />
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
