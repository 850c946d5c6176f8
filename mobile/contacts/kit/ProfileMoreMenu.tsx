import { Fragment, useEffect, useRef, useState } from "react";
import { Pressable, ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { pressBeside } from "../../../platform/pressBeside";
import { useLocale } from "../../i18n/LocaleContext";
import { MenuPlace } from "../../ui/feedback/MenuPlace";
import { useCloseOnBack } from "../../ui/feedback/useCloseOnBack";
import { useDialogFocus } from "../../ui/feedback/useDialogFocus";
import type { GlyphName } from "../../ui/icons/glyphs";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { useProduct } from "../../ui/page/productContext";
import { useTextsAlone } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

export interface ProfileMenuItem {
  readonly key: string;
  /** In the language of the interface. */
  readonly label: string;
  readonly icon: GlyphName;
  readonly danger?: boolean;
  readonly disabled?: boolean;
  readonly dividerBefore?: boolean;
  readonly onPress: () => void;
}

export interface ProfileMoreMenuProps {
  /** Wanted top edge; closed when absent. */
  readonly top: number | undefined;
  readonly active: boolean;
  readonly items: readonly ProfileMenuItem[];
  readonly onClose: () => void;
}

const MARGIN = 12;
const SIDE = 16;

/** The further actions of a profile. Lay it over the whole page, as the last child of its root. */
export function ProfileMoreMenu({ top, active, items, onClose }: ProfileMoreMenuProps) {
  return top !== undefined && active && items.length > 0 ? (
    <OpenMenu top={top} items={items} onClose={onClose} />
  ) : null;
}

interface OpenMenuProps extends Pick<ProfileMoreMenuProps, "items" | "onClose"> {
  readonly top: number;
}

function OpenMenu({ top, items, onClose }: OpenMenuProps) {
  const theme = useTheme();
  const { choose, rtl } = useLocale();
  const room = useWindowDimensions().width - 2 * SIDE;
  const insets = useSafeAreaInsets();
  const dialog = useDialogFocus();
  useCloseOnBack(onClose);
  return (
    <View
      ref={dialog}
      accessibilityViewIsModal
      role="dialog"
      aria-modal
      aria-label={choose("更多", "More")}
      style={styles.layer}
    >
      <View {...pressBeside(onClose)} style={StyleSheet.absoluteFill} />
      <MenuPlace
        top={top}
        highest={insets.top + MARGIN}
        bottom={insets.bottom + MARGIN}
        side={rtl ? { left: SIDE } : { right: SIDE }}
      >
        <View
          style={[
            styles.card,
            { minWidth: Math.min(210, room), maxWidth: Math.min(268, room) },
            {
              backgroundColor: theme.dark ? theme.incoming : theme.surface,
              borderColor: theme.line,
            },
          ]}
        >
          <ScrollView style={styles.items} showsVerticalScrollIndicator={false}>
            {items.map(({ dividerBefore, ...item }) => (
              <Fragment key={item.key}>
                {dividerBefore ? (
                  <View style={[styles.divider, { backgroundColor: theme.line }]} />
                ) : null}
                <MenuItem
                  {...item}
                  onPress={() => {
                    onClose();
                    item.onPress();
                  }}
                />
              </Fragment>
            ))}
          </ScrollView>
        </View>
      </MenuPlace>
    </View>
  );
}

function MenuItem({
  label,
  icon,
  danger = false,
  disabled = false,
  onPress,
}: Omit<ProfileMenuItem, "key" | "dividerBefore">) {
  const theme = useTheme();
  const { rowDirection, textAlign } = useLocale();
  const color = danger ? theme.danger : theme.text;
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.item,
        { flexDirection: rowDirection },
        (pressed || disabled) && s.dim,
      ]}
    >
      {useTextsAlone() ? null : <NativeIcon name={icon} size={20} color={color} />}
      <UnbrokenText style={[styles.label, { color, textAlign }]}>{label}</UnbrokenText>
    </Pressable>
  );
}

/** Opens the menu right under the button that asks for it; `fallback` when it can't be measured. */
export function useMenuUnderButton(fallback: number) {
  const page = useRef<View>(null);
  const button = useRef<View>(null);
  const [top, setTop] = useState<number>();
  const { active } = useProduct();
  useEffect(() => {
    if (!active) setTop(undefined);
  }, [active]);
  const open = () => {
    if (!page.current || !button.current) {
      setTop(fallback);
      return;
    }
    const pressed = button.current;
    page.current.measureInWindow((_x, pageTop) =>
      pressed.measureInWindow((_left, buttonTop, _width, height) => {
        const measured = buttonTop - pageTop + height + 6;
        setTop(Number.isFinite(measured) ? measured : fallback);
      }),
    );
  };
  return { page, button, top, open, close: () => setTop(undefined) };
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, zIndex: 20 },
  card: {
    maxHeight: "100%",
    paddingVertical: 7,
    borderRadius: 18,
    borderWidth: StyleSheet.hairlineWidth,
    overflow: "hidden",
    boxShadow: "0px 8px 24px rgba(0, 0, 0, 0.18)",
  },
  items: { flexGrow: 0 },
  divider: { height: StyleSheet.hairlineWidth },
  item: {
    minHeight: 48,
    paddingHorizontal: 16,
    paddingVertical: 2,
    alignItems: "center",
    gap: 12,
  },
  label: { flexShrink: 1, flexGrow: 1, fontSize: 16, lineHeight: 22 },
});
