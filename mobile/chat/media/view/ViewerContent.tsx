/*
 * Picks what to draw for a message from its kind and from whether its uri is there yet. Films are
 * decided first because their player also takes a missing uri; everything else waits for one.
 * Pictures and GIFs share the zooming viewport, recordings get audio controls, and what remains is
 * shown as a file to export. Players and pictures report a failure to load through the media's
 * fail.
 */
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from "react-native";
import type { SharedValue } from "react-native-reanimated";
import type { AttachmentMessage, ImageMessage } from "../../../../core/messages/chatMessage";
import { formatFileSize, shownFileName } from "../../../../core/messages/fileDisplay";
import { useLocale } from "../../../i18n/LocaleContext";
import { Action } from "../../../ui/Action";
import { IconBadge } from "../../../ui/icons/IconBadge";
import { useTheme } from "../../../ui/theme/ThemeContext";
import { AudioControls } from "./AudioControls";
import { NativeImageViewport } from "./NativeImageViewport";
import { NativeVideo } from "./NativeVideo";
import type { ViewedMedia } from "./useViewedMedia";

/**
 * The caller keeps the state; this only reads it and calls back.
 */
export interface ViewerContentProps {
  readonly message: ImageMessage | AttachmentMessage;
  readonly media: ViewedMedia;
  /** Nothing lies over the viewer. */
  readonly active: boolean;
  /** Nothing is known to be wrong while there is nothing to show. */
  readonly isWaiting: boolean;
  readonly busy: boolean;
  /** How far a swipe has pulled the content down. */
  readonly offset: SharedValue<number>;
  readonly onDismiss: () => void;
  readonly onExport: () => void;
}

/** The picture, film, recording or file itself. */
export function ViewerContent(props: ViewerContentProps) {
  const { message, media, active, offset, onDismiss } = props;
  const { choose } = useLocale();
  const { uri, fail } = media;
  const attachment = message.kind === "attachment" ? message.attachment : undefined;
  // The caller already shows the trouble and a way to fetch again, so a waiting sign would
  // contradict it.
  if (uri === undefined && !props.isWaiting) return null;
  // NativeVideo keeps its place among the children whether or not the waiting sign is there, so it
  // is not mounted anew when the uri arrives.
  if (attachment?.kind === "video") {
    return (
      <>
        {uri === undefined ? <Waiting /> : null}
        <NativeVideo
          uri={uri}
          active={active}
          autoPlay
          expanded
          onError={() => fail(choose("加载失败，点击重试", "Unable to load. Tap to retry"))}
        />
      </>
    );
  }
  // Below this line the uri is known to be a string.
  if (uri === undefined) return <Waiting />;
  // The pixel size comes from the message, not from the loaded file: from the full image, or from
  // the GIF attachment itself.
  const picture =
    message.kind === "image"
      ? message.image.full
      : attachment?.kind === "gif"
        ? attachment
        : undefined;
  // The key holds the uri, so a new uri starts with a fresh viewport and no old zoom. Only images
  // and GIFs come here, hence having an attachment is enough to mean animated.
  if (picture) {
    return (
      <NativeImageViewport
        key={`${message.clientMsgId} ${uri}`}
        uri={uri}
        width={picture.width}
        height={picture.height}
        animated={attachment !== undefined}
        active={active}
        dismissOffsetY={offset}
        onDismiss={onDismiss}
        onError={() =>
          fail(choose("图片加载失败，请重新获取。", "Image could not load. Reload to retry."))
        }
      />
    );
  }
  if (attachment?.kind === "voice") {
    return <AudioControls uri={uri} active={active} durationMs={attachment.durationMs} />;
  }
  // An image message has returned above, so the null only satisfies the types.
  return attachment ? <FileDetails {...props} attachment={attachment} /> : null;
}

/**
 * The polite live region lets a screen reader announce the wait without interrupting what it is
 * saying.
 */
function Waiting() {
  const theme = useTheme();
  const { choose } = useLocale();
  return (
    <View aria-live="polite" style={styles.waiting}>
      <ActivityIndicator color={theme.accentText} />
      <Text style={[styles.detail, { color: theme.secondary }]}>
        {choose("正在加载…", "Loading…")}
      </Text>
    </View>
  );
}

interface FileDetailsProps extends ViewerContentProps {
  readonly attachment: AttachmentMessage["attachment"];
}

/**
 * Appears only once the uri is there, so exporting is not offered while the file is still being
 * fetched.
 */
function FileDetails({ attachment, busy, onExport }: FileDetailsProps) {
  const theme = useTheme();
  const { choose, language } = useLocale();
  return (
    <ScrollView contentContainerStyle={styles.file}>
      <IconBadge name="file" size={84} />
      <Text selectable style={[styles.name, { color: theme.text }]}>
        {shownFileName(attachment.fileName)}
      </Text>
      <Text style={[styles.detail, { color: theme.secondary }]}>
        {formatFileSize(attachment.byteLength, language)}
      </Text>
      <View style={styles.export}>
        <Action title={choose("导出文件", "Export File")} disabled={busy} onPress={onExport} />
      </View>
    </ScrollView>
  );
}

/**
 * In file, flexGrow centres short details in the full height, while a long name can still scroll.
 */
const styles = StyleSheet.create({
  waiting: { alignItems: "center", gap: 12 },
  file: {
    flexGrow: 1,
    alignItems: "center",
    justifyContent: "center",
    paddingHorizontal: 32,
    paddingVertical: 24,
    gap: 8,
  },
  name: {
    maxWidth: "100%",
    marginTop: 12,
    fontSize: 18,
    lineHeight: 25,
    fontWeight: "600",
    textAlign: "center",
  },
  detail: { fontSize: 14, lineHeight: 20 },
  export: { marginTop: 20, width: "100%", maxWidth: 320 },
});
