import type { ReactNode } from "react";
import { Pressable, StyleSheet, Text } from "react-native";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface MessageCardFrameProps {
  readonly label: string;
  readonly caption: string;
  readonly color: string;
  readonly disabled: boolean;
  /** It was tapped, and what it leads to is still on its way. */
  readonly busy?: boolean;
  readonly onPress: () => void;
  readonly onLongPress: () => void;
  readonly children: ReactNode;
}

/** What the cards inside a chat's bubbles have in common. */
export function MessageCardFrame(props: MessageCardFrameProps) {
  const { label, caption, color, disabled, busy = false, onPress, onLongPress, children } = props;
  const theme = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={`${label}, ${caption}`}
      aria-busy={busy}
      disabled={disabled}
      delayLongPress={400}
      onPress={onPress}
      onLongPress={onLongPress}
      style={({ pressed }) => [
        styles.card,
        { borderColor: theme.dark ? "#ffffff2e" : theme.line },
        (pressed || busy) && s.dim,
      ]}
    >
      {children}
      <Text style={[styles.caption, { color }]}>{caption}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  card: {
    width: 214,
    maxWidth: "100%",
    marginVertical: 2,
    padding: 11,
    gap: 8,
    borderRadius: 14,
    borderWidth: 1,
  },
  caption: { fontSize: 12, lineHeight: 16, opacity: 0.8 },
});
