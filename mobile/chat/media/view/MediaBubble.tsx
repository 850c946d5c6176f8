import { Pressable, StyleSheet, Text, View } from "react-native";
import type { AttachmentMessage, ImageMessage } from "../../../../core/messages/chatMessage";
import { useLocale } from "../../../i18n/LocaleContext";
import { NativeIcon } from "../../../ui/icons/NativeIcon";
import { NativeImage } from "../../../ui/icons/NativeImage";
import { useBubbleWindowMetric } from "../../../ui/lists/windowMetric";
import { useChatPage } from "../../../ui/page/productContext";
import { messageText } from "../../../ui/page/texts";
import { useTheme } from "../../../ui/theme/ThemeContext";
import { FileCard, FileTile } from "./FileCard";
import type { Size } from "./imageGeometry";
import { type MediaPicture, useMediaPicture } from "./useMediaPicture";

export interface MediaBubbleProps {
  readonly message: ImageMessage | AttachmentMessage;
  /** On the screen now. */
  readonly visible: boolean;
  /** Media of this chat may be read now. */
  readonly allowed: boolean;
  /** Opens the viewer. */
  readonly onOpen?: (() => void) | undefined;
  readonly onLongPress?: (() => void) | undefined;
  readonly inMessageBubble?: boolean;
  /** Fills a cell of a grid. */
  readonly tile?: boolean;
}

/** The picture of a message, or a card for one that has none. */
export function MediaBubble(props: MediaBubbleProps) {
  const { message, visible, allowed, onOpen, onLongPress } = props;
  const { inMessageBubble = true, tile = false } = props;
  const { language } = useLocale();
  const picture = useMediaPicture({ message, visible, allowed, inMessageBubble, tile });
  const kind = message.kind === "image" ? "image" : message.attachment.kind;
  const isGif = kind === "gif";
  const press = () => {
    if (picture.failed) picture.retry?.();
    if (!isGif && allowed) onOpen?.();
  };
  const isVisual = kind !== "file" && kind !== "voice";
  const Card = tile ? FileTile : FileCard;
  return (
    <Pressable
      role={isGif ? "img" : "button"}
      aria-label={messageText(message, language)}
      disabled={!onLongPress && (!allowed || (isGif && !picture.failed))}
      delayLongPress={400}
      onPress={press}
      onLongPress={onLongPress}
      style={tile && styles.tile}
    >
      {isVisual ? (
        <Picture {...props} picture={picture} isGif={isGif} isVideo={kind === "video"} />
      ) : message.kind === "attachment" ? (
        <Card message={message} />
      ) : null}
    </Pressable>
  );
}

interface PictureProps extends MediaBubbleProps {
  readonly picture: MediaPicture;
  readonly isGif: boolean;
  readonly isVideo: boolean;
}

function Picture(props: PictureProps) {
  const { message, visible, inMessageBubble = true, tile = false } = props;
  const { picture, isGif, isVideo } = props;
  const { active } = useChatPage();
  const theme = useTheme();
  const windowWidth = useBubbleWindowMetric("width");
  const box = tile ? StyleSheet.absoluteFill : mediaBox(message, windowWidth);
  const isBare = isGif && inMessageBubble;
  const ground = { backgroundColor: theme.dark ? "#ffffff14" : "#0000000d" };
  return (
    <View style={[styles.frame, tile && styles.tile, !isBare && ground]}>
      <NativeImage
        source={picture.uri}
        style={box}
        fit={isBare ? "contain" : "cover"}
        animated={isGif && visible && active}
        manageAnimation={isGif}
        memoryCache
        onWhite={message.kind === "image"}
        recyclingKey={picture.key}
        onError={picture.onError}
      />
      {isVideo ? <PlayBadge size={tile ? 34 : 52} /> : null}
      {isGif && tile ? <Text style={styles.gif}>GIF</Text> : null}
      {picture.failed ? <Failure isGif={isGif} /> : null}
    </View>
  );
}

function PlayBadge({ size }: { readonly size: number }) {
  const circle = { width: size, height: size, borderRadius: size / 2 };
  return (
    <View style={styles.middle}>
      <View style={[circle, styles.badge]}>
        <NativeIcon name="play" selected size={size * 0.42} color="#ffffff" />
      </View>
    </View>
  );
}

function Failure({ isGif }: { readonly isGif: boolean }) {
  const theme = useTheme();
  const { choose, t } = useLocale();
  const text = isGif
    ? choose("动图加载失败，轻触重试", "Animation unavailable. Tap to retry.")
    : t("重新获取");
  return (
    <View style={styles.failure}>
      <Text style={[styles.failureText, { color: theme.text, backgroundColor: theme.surface }]}>
        {text}
      </Text>
    </View>
  );
}

/** The size of a picture in a chat, in a window of a width. Undefined for what has no picture. */
function mediaBox(
  message: ImageMessage | AttachmentMessage,
  windowWidth: number,
): Size | undefined {
  if (message.kind === "image") return box(message.image.full, 290, 360, windowWidth);
  const { attachment } = message;
  if (attachment.kind === "video") return box(attachment, 290, 360, windowWidth);
  return attachment.kind === "gif" ? box(attachment, 184, 220, windowWidth) : undefined;
}

/** A strip is cut to this, so that it can be seen, pressed, and carry its time. */
const SMALLEST = { width: 96, height: 48 };

function box(picture: Size, widest: number, highest: number, windowWidth: number): Size {
  const ratio = picture.width / picture.height;
  const width = Math.min(widest, 0.7 * windowWidth, highest * ratio);
  return {
    width: Math.max(SMALLEST.width, width),
    height: Math.max(SMALLEST.height, width / ratio),
  };
}

const styles = StyleSheet.create({
  tile: { flex: 1 },
  frame: { alignItems: "center", justifyContent: "center", overflow: "hidden" },
  middle: {
    ...StyleSheet.absoluteFill,
    alignItems: "center",
    justifyContent: "center",
  },
  badge: { alignItems: "center", justifyContent: "center", backgroundColor: "#00000085" },
  gif: {
    position: "absolute",
    left: 6,
    bottom: 6,
    paddingHorizontal: 5,
    borderRadius: 5,
    overflow: "hidden",
    backgroundColor: "#00000085",
    color: "#ffffff",
    fontSize: 10,
    lineHeight: 15,
    fontWeight: "700",
  },
  failure: { position: "absolute", left: 8, right: 8, bottom: 30, alignItems: "center" },
  failureText: {
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: 13,
    overflow: "hidden",
    fontSize: 13,
    lineHeight: 18,
    textAlign: "center",
  },
});
