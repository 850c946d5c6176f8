import { memo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { type AttachmentMessage, shownTime } from "../../../core/messages/chatMessage";
import {
  fileTypeBadgeMeta,
  formatFileSize,
  shownFileName,
} from "../../../core/messages/fileDisplay";
import { useLocale } from "../../i18n/LocaleContext";
import { svgUri } from "../../ui/icons/encodeSvg";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useVisibleKey } from "../../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { FileName } from "../media/view/FileName";
import { MediaBubble } from "../media/view/MediaBubble";
import type { MediaMessage } from "./assetRowList";

export interface MediaTileProps {
  readonly message: MediaMessage;
  readonly allowed: boolean;
  /** Among the first rows: loaded before the list has told what is seen. */
  readonly isFirst: boolean;
  readonly visibleKeys: VisibleKeyStore;
  /** Must stay the same function. */
  readonly onOpen: (message: MediaMessage) => void;
}

export const MediaTile = memo(function MediaTile(props: MediaTileProps) {
  const { message, allowed, isFirst, visibleKeys, onOpen } = props;
  const isSeen = useVisibleKey(visibleKeys, message.clientMsgId, !isFirst);
  return (
    <MediaBubble
      message={message}
      visible={isFirst || isSeen}
      allowed={allowed}
      onOpen={() => onOpen(message)}
      inMessageBubble={false}
      tile
    />
  );
});

export interface FileRowProps {
  readonly message: AttachmentMessage;
  readonly disabled: boolean;
  readonly onOpen: (message: MediaMessage) => void;
}

export const FileRow = memo(function FileRow({ message, disabled, onOpen }: FileRowProps) {
  const theme = useTheme();
  const { isolate, language, rowDirection, textAlign } = useLocale();
  const { byteLength } = message.attachment;
  const fileName = shownFileName(message.attachment.fileName);
  const date = new Intl.DateTimeFormat(language, { dateStyle: "medium" });
  const details = [formatFileSize(byteLength, language), date.format(shownTime(message))];
  return (
    <Pressable
      role="button"
      aria-label={fileName}
      disabled={disabled}
      onPress={() => onOpen(message)}
      style={({ pressed }) => [styles.row, { flexDirection: rowDirection }, pressed && s.dim]}
    >
      <FileTypeBadge fileName={fileName} />
      <View style={styles.texts}>
        <FileName oneLine fileName={fileName} style={[styles.title, { color: theme.text }]} />
        <Text style={[styles.detail, { color: theme.secondary, textAlign }]}>
          {details.map(isolate).join(" · ")}
        </Text>
      </View>
    </Pressable>
  );
});

export function FileTypeBadge({ fileName }: { readonly fileName: string }) {
  const { ext, color } = fileTypeBadgeMeta(fileName);
  return (
    <View style={[styles.badge, { backgroundColor: color }]}>
      {ext ? (
        <Text
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.7}
          style={styles.extension}
        >
          {ext}
        </Text>
      ) : (
        <NativeIcon name="file" size={20} color="#fff" />
      )}
    </View>
  );
}

export interface LinkRowProps {
  readonly url: string;
  readonly disabled: boolean;
  readonly onOpen: (url: string) => void;
}

export const LinkRow = memo(function LinkRow({ url, disabled, onOpen }: LinkRowProps) {
  const theme = useTheme();
  const { rowDirection, textAlign } = useLocale();
  return (
    <Pressable
      role="link"
      aria-label={url}
      disabled={disabled}
      onPress={() => onOpen(url)}
      style={({ pressed }) => [styles.row, { flexDirection: rowDirection }, pressed && s.dim]}
    >
      <LinkIconBadge color={theme.accent} />
      <Text style={[styles.texts, styles.title, { color: theme.accentText, textAlign }]}>
        {url}
      </Text>
    </Pressable>
  );
});

const CHAIN = svgUri(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="#fff" ' +
    'stroke-width="2" stroke-linecap="round" stroke-linejoin="round">' +
    '<path d="M10 13.5a4.6 4.6 0 0 0 6.9.5l2.7-2.7a4.6 4.6 0 0 0-6.5-6.5l-1.5 1.5"/>' +
    '<path d="M14 10.5a4.6 4.6 0 0 0-6.9-.5l-2.7 2.7a4.6 4.6 0 0 0 6.5 6.5l1.5-1.5"/></svg>',
);

export function LinkIconBadge({ color }: { readonly color: string }) {
  return (
    <View style={[styles.badge, { backgroundColor: color }]}>
      <NativeImage source={CHAIN} style={styles.chain} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { minHeight: 62, paddingHorizontal: 20, paddingVertical: 9, alignItems: "center", gap: 14 },
  texts: { flex: 1, minWidth: 0 },
  title: { fontSize: 16, lineHeight: 22 },
  detail: { fontSize: 13, lineHeight: 18 },
  badge: {
    width: 42,
    height: 42,
    borderRadius: 11,
    alignItems: "center",
    justifyContent: "center",
    paddingHorizontal: 4,
  },
  extension: { color: "#fff", fontSize: 12, fontWeight: "700" },
  chain: { width: 22, height: 22 },
});
