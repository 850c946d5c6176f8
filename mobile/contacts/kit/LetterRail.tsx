import { Pressable, StyleSheet, Text, View } from "react-native";
import { contactAlphabet } from "../../../core/social/contacts/contactOrder";
import { decoration } from "../../ui/theme/hidden";
import { useTheme } from "../../ui/theme/ThemeContext";

/** Room that the rail takes beside the rows. */
export const LETTER_RAIL_WIDTH = 24;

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
  return (
    <View
      {...(live ? undefined : decoration)}
      style={[styles.rail, { bottom: bottomInset }, live ? styles.live : styles.still]}
    >
      {[...contactAlphabet].map((letter) => {
        const enabled = isEnabled(letter);
        return (
          <Pressable
            key={letter}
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
  text: { fontSize: 11, lineHeight: 13, fontWeight: "600" },
  dim: { opacity: 0.3 },
});
