import { StyleSheet, Text, View } from "react-native";
import type { LocalizedText } from "../../core/i18n/localize";
import { bilingual, renderLocalizedText } from "../../core/i18n/localizedText";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { DialogWindow } from "../ui/feedback/DialogWindow";
import { FeedbackCard } from "../ui/feedback/FeedbackCard";
import { useTheme } from "../ui/theme/ThemeContext";

export interface AboutDialogProps {
  readonly visible: boolean;
  readonly onClose: () => void;
}

interface Credit {
  readonly name: string;
  readonly license: string;
  readonly description?: LocalizedText;
}

const CREDITS: readonly Credit[] = [
  {
    name: "Microsoft Fluent Emoji",
    license: "MIT License · Copyright (c) Microsoft Corporation",
    description: bilingual(
      "用于全端统一的 3D 表情图标（已排除未开源的国旗与回形针图标）。",
      "Unified 3D emoji artwork across clients (excluding non-open-sourced country flags and Clippy).",
    ),
  },
  {
    name: "Phosphor Icons",
    license: "MIT License · Copyright (c) 2023 Phosphor Icons",
  },
  { name: "Lucide", license: "ISC License · Copyright (c) Lucide Contributors" },
];

/** Whose pictures the app shows, and under which licences. */
export function AboutDialog({ visible, onClose }: AboutDialogProps) {
  const theme = useTheme();
  const { language, choose } = useLocale();
  const title = choose("关于与开源许可", "About & Open Source Licenses");
  const quiet = { color: theme.secondary };
  return (
    <DialogWindow visible={visible} label={title} onClose={onClose}>
      <FeedbackCard title={title} showIcon={false}>
        <View style={styles.credits}>
          {CREDITS.map(({ name, license, description }) => (
            <View key={name} style={styles.credit}>
              <Text style={[styles.name, { color: theme.text }]}>{name}</Text>
              <Text style={[styles.note, quiet]}>{license}</Text>
              {description ? (
                <Text style={[styles.note, quiet]}>
                  {renderLocalizedText(description, language)}
                </Text>
              ) : null}
            </View>
          ))}
        </View>
        <Action title="关闭" secondary onPress={onClose} />
      </FeedbackCard>
    </DialogWindow>
  );
}

const styles = StyleSheet.create({
  credits: { gap: 14, marginBottom: 8 },
  credit: { gap: 2 },
  name: { fontSize: 15, lineHeight: 21, fontWeight: "700", textAlign: "center" },
  note: { fontSize: 13, lineHeight: 19, textAlign: "center" },
});
