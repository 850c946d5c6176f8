import type { ReactNode, Ref } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useLocale } from "../../i18n/LocaleContext";
import { s } from "../../ui/theme/styles";

export interface CornerButtonProps {
  readonly side: "start" | "end";
  readonly label: string;
  readonly disabled?: boolean;
  readonly buttonRef?: Ref<View>;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

/** Floats over a page that has no title bar. */
export function CornerButton({
  side,
  label,
  disabled = false,
  buttonRef,
  onPress,
  children,
}: CornerButtonProps) {
  const { top } = useSafeAreaInsets();
  const { rtl } = useLocale();
  const isLeft = (side === "start") !== rtl;
  return (
    <View
      ref={buttonRef}
      collapsable={false}
      style={[styles.corner, { top: top + 2 }, isLeft ? { left: 8 } : { right: 8 }]}
    >
      <Pressable
        role="button"
        aria-label={label}
        disabled={disabled}
        onPress={onPress}
        style={({ pressed }) => [styles.button, (pressed || disabled) && s.dim]}
      >
        {children}
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  // Read out in its place before the page, and drawn over it.
  corner: { position: "absolute", width: 44, height: 44, zIndex: 1 },
  button: { flex: 1, alignItems: "center", justifyContent: "center" },
});
