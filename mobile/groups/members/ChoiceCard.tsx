import { Pressable, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { DialogWindow } from "../../ui/feedback/DialogWindow";
import { FeedbackCard } from "../../ui/feedback/FeedbackCard";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface ChoiceCardProps<Value extends string | number> {
  readonly visible: boolean;
  readonly title: string;
  readonly options: readonly { readonly value: Value; readonly label: string }[];
  readonly value: Value;
  readonly disabled: boolean;
  readonly onChange: (value: Value) => void;
  readonly onClose: () => void;
  readonly onConfirm: () => void;
}

/** Lets the person choose one of a few values. Its owner keeps the choice and closes the card. */
export function ChoiceCard<Value extends string | number>({
  visible,
  title,
  options,
  value,
  disabled,
  onChange,
  onClose,
  onConfirm,
}: ChoiceCardProps<Value>) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  return (
    <DialogWindow visible={visible} label={title} onClose={onClose}>
      <FeedbackCard title={title}>
        <View role="radiogroup" aria-label={title} style={styles.options}>
          {options.map((option) => {
            const isSelected = option.value === value;
            return (
              <Pressable
                key={option.value}
                role="radio"
                aria-checked={isSelected}
                disabled={disabled}
                onPress={() => onChange(option.value)}
                style={({ pressed }) => [
                  styles.option,
                  { flexDirection: rowDirection },
                  (isSelected || pressed) && { backgroundColor: theme.field },
                  disabled && s.dim,
                ]}
              >
                <Text style={[styles.label, { color: theme.text, textAlign }]}>{option.label}</Text>
                {isSelected ? <NativeIcon name="check" size={22} color={theme.iconInk} /> : null}
              </Pressable>
            );
          })}
        </View>
        <Action title={choose("确认", "Confirm")} disabled={disabled} onPress={onConfirm} />
      </FeedbackCard>
    </DialogWindow>
  );
}

const styles = StyleSheet.create({
  options: { gap: 4, marginBottom: 16 },
  option: { minHeight: 48, paddingHorizontal: 14, borderRadius: 14, alignItems: "center", gap: 10 },
  label: { flex: 1, fontSize: 16, lineHeight: 22 },
});
