import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { DialogWindow } from "../ui/feedback/DialogWindow";
import { MainHeaderIcon } from "../ui/icons/MainHeaderIcon";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { Row } from "../ui/Row";
import { Section } from "../ui/Section";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";

export interface ContactSortMenuProps {
  readonly visible: boolean;
  readonly onClose: () => void;
}

/** Tells how the contacts are sorted. There is one order so far. */
export function ContactSortMenu({ visible, onClose }: ContactSortMenuProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  const title = choose("联系人排序", "Sort Contacts");
  return (
    <DialogWindow visible={visible} label={title} onClose={onClose}>
      <View style={[styles.card, { backgroundColor: theme.background, borderColor: theme.line }]}>
        <Text role="heading" aria-level={2} style={[styles.title, { color: theme.text }]}>
          {title}
        </Text>
        <Section topSpacing={0}>
          <View style={s.dim}>
            <Row
              title={choose("最后上线时间", "Last Seen")}
              literalTitle
              subtitle={choose("暂不可用", "Currently unavailable")}
              literalSubtitle
              leading={<NativeIcon name="clock" color={theme.text} />}
              chevron={false}
              disabled
              onPress={onClose}
            />
          </View>
          <Row
            title={choose("按字母顺序", "Alphabetical")}
            literalTitle
            subtitle={choose(
              "按备注或名称排列已加载的联系人",
              "Sort loaded contacts by note or name",
            )}
            literalSubtitle
            leading={<MainHeaderIcon name="alphabet" color={theme.text} />}
            expandSubtitle
            selected
            onPress={onClose}
          />
        </Section>
      </View>
    </DialogWindow>
  );
}

const styles = StyleSheet.create({
  card: {
    alignSelf: "center",
    width: "100%",
    maxWidth: 380,
    paddingTop: 20,
    paddingBottom: 12,
    borderRadius: 22,
    borderWidth: StyleSheet.hairlineWidth,
    overflow: "hidden",
  },
  title: {
    marginBottom: 12,
    paddingHorizontal: 20,
    fontSize: 17,
    lineHeight: 24,
    fontWeight: "600",
    textAlign: "center",
  },
});
