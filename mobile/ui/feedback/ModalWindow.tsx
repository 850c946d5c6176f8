import type { ReactNode } from "react";
import { type ModalProps, type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import { pressBeside } from "../../../platform/pressBeside";
import { MotionModal } from "./MotionModal";

export interface ModalWindowProps {
  readonly visible: boolean;
  /** Read out when it opens. */
  readonly label: string;
  /** The back button, the escape key, or a press beside what it shows. */
  readonly onClose: () => void;
  readonly animationType?: ModalProps["animationType"];
  /** The colour over the page below; none when absent. */
  readonly shade?: string;
  /** Places the children. */
  readonly style?: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/** A window over the whole page, for a dialog or a menu. */
export function ModalWindow(props: ModalWindowProps) {
  const { visible, label, onClose, animationType = "fade", shade, style, children } = props;
  return (
    <MotionModal
      transparent
      visible={visible}
      aria-label={label}
      animationType={animationType}
      onRequestClose={onClose}
    >
      <View style={[styles.window, style]}>
        <View {...pressBeside(onClose)} style={[styles.beside, { backgroundColor: shade }]} />
        {children}
      </View>
    </MotionModal>
  );
}

const styles = StyleSheet.create({
  window: { flex: 1, alignItems: "center" },
  beside: StyleSheet.absoluteFill,
});
