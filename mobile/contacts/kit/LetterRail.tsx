import { useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { contactAlphabet } from "../../../core/social/contacts/contactOrder";
import { decoration } from "../../ui/theme/hidden";
import { useTheme } from "../../ui/theme/ThemeContext";

/** Room that the rail takes beside the rows. */
export const LETTER_RAIL_WIDTH = 24;
const LETTER_HEIGHT = 13;
/** Letters that stand closer would touch. */
const LEAST_HEIGHT = 11;

export interface LetterRailProps {
  /** Takes touches; otherwise it only keeps its place. */
  readonly live: boolean;
  readonly bottomInset: number;
  readonly isEnabled: (letter: string) => boolean;
  readonly onPress: (letter: string) => void;
}

/** The letters along the right edge, each leading to its first contact. */
export function LetterRail({ live, bottomInset, isEnabled, onPress }: LetterRailProps) {
  const theme = useTheme();
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY);
  const letters = lettersThatFit(room / LEAST_HEIGHT, isEnabled);
  return (
    <View
      {...(live ? undefined : decoration)}
      onLayout={({ nativeEvent: { layout } }) => setRoom(layout.height)}
      style={[styles.rail, { bottom: bottomInset }, live ? styles.live : styles.still]}
    >
      {letters.map((letter) => {
        const enabled = isEnabled(letter);
        return (
          <Pressable
            key={letter}
            // Letters that lead nowhere would be swiped through one by one.
            {...(enabled ? undefined : decoration)}
            role="button"
            aria-label={letter}
            disabled={!live || !enabled}
            tabIndex={live && enabled ? 0 : -1}
            onPress={() => onPress(letter)}
            style={({ pressed }) => [styles.letter, pressed && { backgroundColor: theme.field }]}
          >
            <Text
              allowFontScaling={false}
              style={[styles.text, { color: theme.accentText }, !enabled && styles.dim]}
            >
              {letter}
            </Text>
          </Pressable>
        );
      })}
    </View>
  );
}

/** In a low window those that lead somewhere, and of these as many as have room, evenly chosen. */
function lettersThatFit(most: number, isEnabled: (letter: string) => boolean): readonly string[] {
  const all = [...contactAlphabet];
  if (all.length <= most) return all;
  const enabled = all.filter(isEnabled);
  const step = Math.max(1, enabled.length / Math.max(1, Math.floor(most)));
  return enabled.filter((_, at) => Math.floor(at / step) !== Math.floor((at - 1) / step));
}

const styles = StyleSheet.create({
  rail: {
    position: "absolute",
    top: 0,
    right: 0,
    width: LETTER_RAIL_WIDTH,
    justifyContent: "center",
  },
  // A browser knows "box-none" only from a style sheet.
  live: { pointerEvents: "box-none" },
  still: { pointerEvents: "none" },
  letter: {
    height: 20,
    flexShrink: 1,
    borderRadius: 8,
    alignItems: "center",
    justifyContent: "center",
  },
  text: { fontSize: 11, lineHeight: LETTER_HEIGHT, fontWeight: "600" },
  dim: { opacity: 0.3 },
});
