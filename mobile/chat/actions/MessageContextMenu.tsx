import { useEffect, useRef, useState } from "react";
import { Pressable, ScrollView, StyleSheet, Text, View } from "react-native";
import Animated, { interpolate, useAnimatedStyle } from "react-native-reanimated";
import { keepsFieldFocus } from "../../../platform/fieldFocus";
import { ignoreHeldFinger } from "../../../platform/heldFinger";
import { useLocale } from "../../i18n/LocaleContext";
import { FeedbackCard } from "../../ui/feedback/FeedbackCard";
import { MenuPlace } from "../../ui/feedback/MenuPlace";
import { SecondTapShield } from "../../ui/feedback/SecondTapShield";
import { useCloseOnBack } from "../../ui/feedback/useCloseOnBack";
import { useDialogFocus } from "../../ui/feedback/useDialogFocus";
import { MenuActionIcon, type MenuActionIconName } from "../../ui/icons/MenuActionIcon";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import {
  CONTEXT_MENU_ROW_HEIGHT,
  type ContextMenuPlace,
  computeContextMenuPosition,
} from "../state/contextMenuPosition";
import { useOpeningMotion } from "./useOpeningMotion";

export interface MessageMenuItem {
  readonly key: string;
  /** Translated. */
  readonly label: string;
  readonly icon: MenuActionIconName;
  readonly disabled?: boolean;
  readonly danger?: boolean;
  readonly dividerBefore?: boolean;
  /** Asked before the action runs. */
  readonly confirmation?: { readonly title: string; readonly message: string };
  readonly onPress: () => void;
}

export interface MessageContextMenuProps
  extends Omit<ContextMenuPlace, "itemCount" | "hasDivider"> {
  readonly items: readonly MessageMenuItem[];
  /** Called once, when the menu has gone. */
  readonly onClose: () => void;
}

const SPRING = { damping: 24, stiffness: 420, mass: 0.62 };
const CLOSING_MS = 115;
const SLIDE = 10;

/** The actions of one message, beside its bubble and over the whole chat. */
export function MessageContextMenu({ items, onClose, ...place }: MessageContextMenuProps) {
  const theme = useTheme();
  const { t, choose } = useLocale();
  const { progress, leave } = useOpeningMotion({ spring: SPRING, closingMs: CLOSING_MS, onClose });
  const [asked, setAsked] = useState<string>();
  const confirming = items.find(({ key }) => key === asked);
  const isClosing = useRef(false);
  const dialog = useDialogFocus();
  useEffect(ignoreHeldFinger, []);

  const close = () => {
    if (isClosing.current) return;
    isClosing.current = true;
    leave();
  };
  useCloseOnBack(close);

  const press = (item: MessageMenuItem) => {
    if (isClosing.current) return;
    if (item.confirmation) {
      setAsked(item.key);
      return;
    }
    // The action itself takes the menu away.
    isClosing.current = true;
    item.onPress();
  };
  const confirm = (item: MessageMenuItem) => {
    if (isClosing.current) return;
    close();
    item.onPress();
  };

  const hasDivider = items.some(({ dividerBefore }) => dividerBefore);
  const position = computeContextMenuPosition({ ...place, itemCount: items.length, hasDivider });
  const fromX = place.own ? SLIDE : -SLIDE;
  const fromY = position.placement === "below" ? -SLIDE : SLIDE;
  const backdrop = useAnimatedStyle(() => ({ opacity: progress.value }));
  const card = useAnimatedStyle(() => ({
    opacity: interpolate(progress.value, [0, 0.45], [0, 1], "clamp"),
    transform: [
      { translateX: fromX * (1 - progress.value) },
      { translateY: fromY * (1 - progress.value) },
      { scale: 0.88 + 0.12 * progress.value },
    ],
  }));

  return (
    <View
      ref={dialog}
      {...keepsFieldFocus}
      accessibilityViewIsModal
      aria-modal
      role="dialog"
      aria-label={choose("消息操作", "Message Actions")}
      style={styles.overlay}
    >
      <Animated.View
        aria-hidden={confirming !== undefined}
        importantForAccessibility={confirming ? "no-hide-descendants" : "auto"}
        style={[styles.fill, { backgroundColor: theme.dark ? "#0000006b" : "#00000038" }, backdrop]}
      >
        <Pressable
          role="button"
          aria-label={t("取消")}
          tabIndex={-1}
          onPress={close}
          style={styles.fill}
        />
      </Animated.View>
      {confirming ? (
        <Confirmation item={confirming} place={place} onCancel={close} onConfirm={confirm} />
      ) : (
        <MenuPlace
          top={position.top}
          highest={place.topSafe}
          bottom={place.bottomSafe}
          side={{ left: position.left }}
        >
          <Animated.View
            style={[
              styles.card,
              { width: position.width },
              { backgroundColor: theme.dark ? "#242424" : theme.surface, borderColor: theme.line },
              card,
            ]}
          >
            {/* Where they do not fit, as beside a keyboard, its rows scroll. */}
            <ScrollView style={styles.scroll} showsVerticalScrollIndicator={false}>
              {items.map((item) => (
                <MenuRow key={item.key} item={item} onPress={press} />
              ))}
            </ScrollView>
          </Animated.View>
        </MenuPlace>
      )}
    </View>
  );
}

interface MenuRowProps {
  readonly item: MessageMenuItem;
  readonly onPress: (item: MessageMenuItem) => void;
}

function MenuRow({ item, onPress }: MenuRowProps) {
  const theme = useTheme();
  const { rowDirection, textAlign } = useLocale();
  const { label, icon, disabled = false, danger, dividerBefore } = item;
  const color = danger ? theme.danger : theme.text;
  return (
    <>
      {dividerBefore ? (
        <View
          style={[styles.divider, { backgroundColor: theme.dark ? "#ffffff24" : theme.line }]}
        />
      ) : null}
      <Pressable
        role="button"
        aria-label={label}
        aria-disabled={disabled}
        disabled={disabled}
        onPress={() => onPress(item)}
        style={({ pressed }) => [
          styles.row,
          { flexDirection: rowDirection },
          pressed && { backgroundColor: theme.dark ? "#ffffff14" : "#0000000d" },
          disabled && styles.disabled,
        ]}
      >
        <Text numberOfLines={2} style={[styles.label, { color, textAlign }]}>
          {label}
        </Text>
        <MenuActionIcon name={icon} size={18} color={color} />
      </Pressable>
    </>
  );
}

interface ConfirmationProps {
  readonly item: MessageMenuItem;
  readonly place: Pick<ContextMenuPlace, "containerHeight" | "topSafe" | "bottomSafe">;
  readonly onCancel: () => void;
  readonly onConfirm: (item: MessageMenuItem) => void;
}

function Confirmation({ item, place, onCancel, onConfirm }: ConfirmationProps) {
  const theme = useTheme();
  const { t, rowDirection } = useLocale();
  // The pressed row of the menu has gone, and the focus with it.
  const question = useDialogFocus();
  const fill = item.danger ? theme.dangerFill : theme.accent;
  const inset = { paddingTop: place.topSafe, paddingBottom: place.bottomSafe };
  return (
    <View ref={question} style={[styles.center, inset]}>
      <ScrollView
        style={[styles.scroll, { maxHeight: place.containerHeight * 0.9 }]}
        contentContainerStyle={styles.scrolled}
      >
        <FeedbackCard title={item.confirmation?.title} message={item.confirmation?.message}>
          <View style={[styles.buttons, { flexDirection: rowDirection }]}>
            <Pressable
              role="button"
              onPress={onCancel}
              style={({ pressed }) => [styles.button, pressed && styles.pressed]}
            >
              <Text style={[styles.buttonText, { color: theme.text }]}>{t("取消")}</Text>
            </Pressable>
            <Pressable
              role="button"
              disabled={item.disabled}
              onPress={() => onConfirm(item)}
              style={({ pressed }) => [
                styles.button,
                { backgroundColor: fill },
                (pressed || item.disabled) && styles.pressed,
              ]}
            >
              {item.danger ? <View style={s.dangerShade} /> : null}
              <Text style={[styles.buttonText, { color: item.danger ? "#fff" : theme.onAccent }]}>
                {item.label}
              </Text>
            </Pressable>
          </View>
        </FeedbackCard>
      </ScrollView>
      <SecondTapShield />
    </View>
  );
}

const styles = StyleSheet.create({
  overlay: { ...StyleSheet.absoluteFill, zIndex: 100 },
  fill: StyleSheet.absoluteFill,
  card: {
    maxHeight: "100%",
    padding: 5,
    borderRadius: 16,
    borderWidth: StyleSheet.hairlineWidth,
    boxShadow: "0px 10px 30px rgba(0, 0, 0, 0.24)",
  },
  row: {
    minHeight: CONTEXT_MENU_ROW_HEIGHT,
    paddingHorizontal: 12,
    paddingVertical: 2,
    borderRadius: 11,
    alignItems: "center",
    gap: 10,
  },
  label: { flex: 1, minWidth: 0, fontSize: 15, lineHeight: 20, fontWeight: "500" },
  disabled: { opacity: 0.4 },
  divider: { height: StyleSheet.hairlineWidth, marginVertical: 4, marginHorizontal: 10 },
  center: {
    ...StyleSheet.absoluteFill,
    justifyContent: "center",
    pointerEvents: "box-none",
  },
  scroll: { flexGrow: 0 },
  scrolled: { paddingHorizontal: 24 },
  buttons: { gap: 10 },
  button: {
    flex: 1,
    minHeight: 44,
    paddingHorizontal: 12,
    borderRadius: 22,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
  buttonText: { fontSize: 15, lineHeight: 20, fontWeight: "600", textAlign: "center" },
  pressed: { opacity: 0.6 },
});
