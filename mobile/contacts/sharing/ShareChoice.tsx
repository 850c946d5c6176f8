import { memo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { ImRecipient } from "../../../core/messages/recipient";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { CheckCircle } from "../../ui/icons/CheckCircle";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface ShareChoiceProps<Item> {
  readonly item: Item;
  readonly recipient: ImRecipient;
  readonly title: string;
  /** The own name of the person or group, for the drawn picture. */
  readonly originalTitle: string;
  /** How the sending went. */
  readonly result?: string | undefined;
  readonly avatarSize: number;
  readonly readPhoto: boolean;
  readonly checked: boolean;
  readonly disabled: boolean;
  readonly toggle: (item: Item) => void;
}

/** A chat or a friend to choose as a target of sharing. */
export const ShareChoice = memo(function ShareChoice<Item>({
  item,
  recipient,
  title,
  originalTitle,
  result,
  avatarSize,
  readPhoto,
  checked,
  disabled,
  toggle,
}: ShareChoiceProps<Item>) {
  const theme = useTheme();
  const { rowDirection, textAlign } = useLocale();
  const owner = recipient.kind === "group" ? { groupId: recipient.id } : { userId: recipient.id };
  return (
    <Pressable
      role="checkbox"
      aria-label={title}
      aria-checked={checked}
      disabled={disabled}
      onPress={() => toggle(item)}
      style={({ pressed }) => [
        styles.row,
        { flexDirection: rowDirection },
        (pressed || (disabled && !result)) && s.dim,
      ]}
    >
      <Avatar name={originalTitle} size={avatarSize} readEnabled={readPhoto} {...owner} />
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[styles.title, { color: theme.text, textAlign }]}>
          {title}
        </Text>
        {result ? (
          <Text aria-live="polite" style={[styles.result, { color: theme.secondary, textAlign }]}>
            {result}
          </Text>
        ) : null}
      </View>
      <CheckCircle checked={checked} />
    </Pressable>
  );
}) as <Item>(props: ShareChoiceProps<Item>) => React.ReactNode;

/** Whoever is chosen stays in sight, whatever a search finds. */
export function withChosen<Item>(
  found: readonly Item[],
  chosen: ReadonlyMap<string, Item>,
  keyOf: (item: Item) => string,
): readonly Item[] {
  const others = new Map(chosen);
  for (const item of found) others.delete(keyOf(item));
  return others.size > 0 ? [...found, ...others.values()] : found;
}

const styles = StyleSheet.create({
  row: { minHeight: 60, paddingHorizontal: 20, paddingVertical: 6, alignItems: "center", gap: 14 },
  texts: { flex: 1, minWidth: 0 },
  title: { fontSize: 16, lineHeight: 22 },
  result: { fontSize: 13, lineHeight: 18 },
});
