import { ScrollView, View } from "react-native";
import { AccountLanguageSchema } from "../../../core/api/accountRecords";
import { LANGUAGE_NAMES } from "../../../core/kernel/languages";
import { useLocale } from "../../i18n/LocaleContext";
import { Feedback } from "../../ui/feedback/feedback";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { LineHeader } from "../../ui/LineHeader";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { PreferenceRecovery } from "./PreferenceRecovery";
import { useServerPreferences } from "./useServerPreferences";

const LANGUAGE_CHOICES = ["system", ...AccountLanguageSchema.options] as const;

export function LanguageScreen() {
  const theme = useTheme();
  const { choose } = useLocale();
  const { p, action, uncertain, loaded, reload, change } = useServerPreferences();
  const chosen = p.accountPreferences?.language;
  return (
    <View style={s.screen}>
      <LineHeader title="语言" />
      <ScrollView contentContainerStyle={s.listContent}>
        <Feedback {...action} success onRetry={reload} retryLabel="重新加载" />
        <PreferenceRecovery uncertain={uncertain} reload={reload} busy={action.busy} />
        <Section footer="语言保存在当前服务器的账号设置中。">
          {LANGUAGE_CHOICES.map((language) => (
            <Row
              key={language}
              title={
                language === "system" ? choose("跟随系统", "System") : LANGUAGE_NAMES[language]
              }
              literalTitle
              selected={language === chosen}
              trailing={
                language === chosen ? (
                  <NativeIcon name="check" size={21} color={theme.iconInk} />
                ) : undefined
              }
              disabled={!loaded || action.busy || uncertain}
              onPress={() => {
                if (p.accountPreferences) change({ section: "language", value: language });
              }}
            />
          ))}
        </Section>
      </ScrollView>
    </View>
  );
}
