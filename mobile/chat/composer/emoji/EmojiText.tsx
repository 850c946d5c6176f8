import { createContext, memo, useContext } from "react";
import {
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  View,
  type ViewStyle,
} from "react-native";
import { joinLines, withoutPiledMarks } from "../../../../core/kernel/textBounds";
import type { BundledPicture } from "../../../../platform/doors";
import { useLocale } from "../../../i18n/LocaleContext";
import { NativeImage } from "../../../ui/icons/NativeImage";
import { LongText } from "../../../ui/theme/LongText";
import { FLUENT_EMOJI_ASSETS } from "./emojiPictures";
import {
  createEmojiSplitter,
  type EmojiPart,
  type EmojiTextSplitter,
  isJumboFluentEmojiMessage,
  rememberingSplitter,
  withoutVariation,
} from "./splitEmoji";

export type EmojiTextPart = EmojiPart<BundledPicture>;

export const fluentEmojiAsset = (emoji: string): BundledPicture | undefined =>
  FLUENT_EMOJI_ASSETS.get(withoutVariation(emoji));

export const splitFluentEmojiText = createEmojiSplitter(FLUENT_EMOJI_ASSETS);

export const emojiTextParts: EmojiTextSplitter<BundledPicture> = (text) => {
  const parts = splitFluentEmojiText(text);
  return parts.some(({ kind }) => kind === "emoji") ? parts : undefined;
};

/** A splitter for one screen, which remembers what it split. */
export const createEmojiTextReader = () => rememberingSplitter(emojiTextParts);

/** The splitter for the texts below. */
export const EmojiTextReader = createContext(emojiTextParts);

export interface FluentEmojiTextProps {
  readonly text: string;
  readonly style?: StyleProp<TextStyle>;
}

const DEFAULT_SIZE = 17;
const JUMBO_SIZE = 38;
const MOST_LINE_BREAKS = 200;

/** A text whose emoji look the same on every device. */
export const FluentEmojiText = memo(function FluentEmojiText({
  text: whole,
  style,
}: FluentEmojiTextProps) {
  const text = joinLines(withoutPiledMarks(whole), MOST_LINE_BREAKS);
  const parts = useContext(EmojiTextReader)(text);
  const { rowDirection } = useLocale();
  if (!parts) return <LongText style={style}>{text}</LongText>;
  if (isJumboFluentEmojiMessage(parts)) {
    return (
      <View role="img" aria-label={text} style={[styles.jumbo, { flexDirection: rowDirection }]}>
        {drawn(
          parts.filter(({ kind }) => kind === "emoji"),
          JUMBO_SIZE,
        )}
      </View>
    );
  }
  const { fontSize } = StyleSheet.flatten(style) ?? {};
  const size = Math.round((typeof fontSize === "number" ? fontSize : DEFAULT_SIZE) * 1.24);
  // Pictures stand on the line of the letters; this puts them in the middle without making lines higher.
  const inLine = { marginTop: -size / 4, transform: [{ translateY: size / 5 }] };
  return <Text style={style}>{drawn(parts, size, inLine)}</Text>;
});

const drawn = (parts: readonly EmojiTextPart[], size: number, place?: ViewStyle) =>
  parts.map((part, index) =>
    part.kind === "text" ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text never move
      <LongText key={index}>{part.value}</LongText>
    ) : (
      <NativeImage
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text never move
        key={index}
        source={part.source}
        style={[{ width: size, height: size }, place]}
        memoryCache
      />
    ),
  );

const styles = StyleSheet.create({
  jumbo: { alignItems: "center", gap: 6, paddingVertical: 2 },
});
