import { ScrollView, StyleSheet, Text, View } from "react-native";
import { formatFileSize } from "../../../../core/messages/fileDisplay";
import { useLocale } from "../../../i18n/LocaleContext";
import { Action } from "../../../ui/Action";
import { NativeImage } from "../../../ui/icons/NativeImage";
import { useChatPage } from "../../../ui/page/productContext";
import { useStore } from "../../../ui/page/useStore";
import { useTheme } from "../../../ui/theme/ThemeContext";
import { NativeVideo } from "../../media/view/NativeVideo";
import type { MediaDraft, NativeMediaDraftStore } from "../../state/NativeMediaDraftStore";
import type { MediaUploads } from "./MediaUploads";

export interface DraftViewProps {
  readonly draft: MediaDraft;
  readonly store: NativeMediaDraftStore;
  readonly uploads: MediaUploads;
  readonly canSend: boolean;
  /** GIFs move. */
  readonly animated: boolean;
}

/** One file before it goes out, on its way, or held up. */
export function DraftView(props: DraftViewProps) {
  const { draft, canSend } = props;
  const { direct, waits, selection } = draft;
  const theme = useTheme();
  const { choose, t, textAlign } = useLocale();
  const title = direct ? choose("发送未完成", "Sending incomplete") : t("发送前预览");
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      style={styles.view}
      contentContainerStyle={styles.content}
    >
      <Text numberOfLines={2} style={[styles.title, { color: theme.text, textAlign }]}>
        {`${title} · ${selection.fileName}`}
      </Text>
      {(direct || !waits) && !canSend ? (
        <Text style={[styles.line, { color: theme.secondary, textAlign }]}>
          {choose("连接恢复后可继续发送。", "Resume sending after the connection is restored.")}
        </Text>
      ) : null}
      <Preview {...props} />
      <ProgressLine {...props} />
      <Buttons {...props} />
    </ScrollView>
  );
}

function Preview({ draft: { direct, selection }, canSend, animated }: DraftViewProps) {
  const { active } = useChatPage();
  if (!("uri" in selection)) return null;
  const { kind, uri } = selection;
  if (kind === "video") return <NativeVideo uri={uri} active={active && canSend} compact />;
  if (direct || (kind !== "image" && kind !== "gif")) return null;
  return <NativeImage source={uri} style={styles.picture} animated={animated} manageAnimation />;
}

/** The size, and how far the upload is: the one line that follows every step of it. */
function ProgressLine({ draft: { selection, phase }, store }: DraftViewProps) {
  const theme = useTheme();
  const { choose, language, textAlign } = useLocale();
  const progress = useStore(store, () => store.getSnapshot()?.progress) ?? 0;
  const size = "byteLength" in selection ? formatFileSize(selection.byteLength, language) : "";
  const step =
    phase === "uploading"
      ? `${choose("上传中", "Uploading")} ${progress}%`
      : phase === "sending"
        ? choose("发送中…", "Sending…")
        : "";
  const text = [size, step].filter(Boolean).join(" · ");
  return text ? (
    <Text style={[styles.line, { color: theme.secondary, textAlign }]}>{text}</Text>
  ) : null;
}

function Buttons({ draft: { direct, waits, phase }, uploads, canSend }: DraftViewProps) {
  const { ready } = useChatPage();
  const { choose, t, rowDirection } = useLocale();
  const { busy } = useStore(uploads.runs);
  const isSending = phase === "sending";
  const isUploading = busy && phase === "uploading";
  const mustInspect = !direct && waits && phase === "uncertain";
  const main = direct
    ? { title: choose("重试发送", "Retry sending"), disabled: busy || !canSend }
    : mustInspect
      ? { title: t("重新加载"), disabled: busy || !ready }
      : { title: t("发送"), disabled: busy || !canSend || isSending };
  return (
    <View style={[styles.buttons, { flexDirection: rowDirection }]}>
      <View style={styles.button}>
        <Action
          title={isUploading ? choose("停止上传并核对", "Stop Upload & Check") : t("取消")}
          secondary
          disabled={isSending || (busy && !isUploading)}
          onPress={isUploading ? uploads.stop : () => void uploads.cancel()}
        />
      </View>
      <View style={styles.button}>
        <Action {...main} onPress={() => void (mustInspect ? uploads.inspect() : uploads.send())} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  view: { maxHeight: 430 },
  content: { paddingHorizontal: 18, paddingTop: 12, gap: 10 },
  title: { fontSize: 15, lineHeight: 21, fontWeight: "600" },
  line: { fontSize: 13, lineHeight: 18, fontVariant: ["tabular-nums"] },
  picture: { width: 160, height: 140, alignSelf: "center" },
  buttons: { gap: 10 },
  button: { flex: 1 },
});
