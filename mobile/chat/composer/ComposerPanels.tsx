import { StyleSheet, View } from "react-native";
import type { ComposerPanel } from "./ComposerPanelFrame";
import { FluentEmojiPicker } from "./emoji/EmojiPicker";
import { ComposerMediaPanel, type ComposerMediaPanelProps } from "./media/ComposerMediaPanel";

export interface ComposerPanelsProps extends Omit<ComposerMediaPanelProps, "prepare"> {
  readonly panel: ComposerPanel;
  /** Stickers may be needed soon. */
  readonly preparesMedia: boolean;
  readonly bottomInset: number;
  readonly onChooseEmoji: (emoji: string) => void;
  readonly onOpenGif: () => void;
}

/**
 * What stands in the panel below the dock. The media panel is the same one behind the emoji and in front, so
 * that its stickers are there when it is opened.
 */
export function ComposerPanels({
  panel,
  preparesMedia,
  onChooseEmoji,
  onOpenGif,
  ...media
}: ComposerPanelsProps) {
  const isBehind = panel === "emoji";
  return (
    <>
      {isBehind && !preparesMedia ? null : (
        <View
          key="media"
          aria-hidden={isBehind}
          style={isBehind ? styles.behind : panel !== "draft" && styles.fill}
        >
          <ComposerMediaPanel {...media} prepare={isBehind} />
        </View>
      )}
      {isBehind ? (
        <FluentEmojiPicker
          key="emoji"
          bottomInset={media.bottomInset}
          canSendMedia={media.canSend}
          onChoose={onChooseEmoji}
          onOpenGif={onOpenGif}
        />
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  behind: {
    ...StyleSheet.absoluteFill,
    opacity: 0,
    pointerEvents: "none",
  },
});
