import type { ReactNode } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { MotionModal } from "./MotionModal";

export interface DialogWindowProps {
  readonly visible: boolean;
  /** Read out when it opens. */
  readonly label: string;
  readonly onClose: () => void;
  readonly children: ReactNode;
}

/** A card in the middle of the screen; a tap beside it closes it. */
export function DialogWindow({ visible, label, onClose, children }: DialogWindowProps) {
  const { choose } = useLocale();
  return (
    <MotionModal transparent visible={visible} aria-label={label} onRequestClose={onClose}>
      <View style={styles.window}>
        <Pressable
          role="button"
          aria-label={choose("关闭", "Close")}
          onPress={onClose}
          style={styles.backdrop}
        />
        <View accessibilityViewIsModal style={styles.card}>
          {children}
        </View>
      </View>
    </MotionModal>
  );
}

const styles = StyleSheet.create({
  window: { flex: 1, alignItems: "center", justifyContent: "center", padding: 24 },
  backdrop: {
    position: "absolute",
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    backgroundColor: "#0006",
  },
  card: { width: "100%", maxWidth: 380, maxHeight: "100%" },
});
