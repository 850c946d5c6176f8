import { ScrollView, StyleSheet, View } from "react-native";
import { Avatar } from "../Avatar";
import { type GlyphName, glyphs } from "../icons/glyphs";
import { IconBadge } from "../icons/IconBadge";
import { MainHeaderIcon } from "../icons/MainHeaderIcon";
import { NativeIcon } from "../icons/NativeIcon";
import { NavigationGlyph } from "../icons/NavigationGlyph";
import { SuccessBadge } from "../icons/SuccessBadge";
import { UnreadBadge } from "../icons/UnreadBadge";
import { useTheme } from "../theme/ThemeContext";

export function IconPage() {
  const theme = useTheme();
  const names = Object.keys(glyphs) as GlyphName[];
  return (
    <ScrollView contentContainerStyle={styles.page}>
      <View style={styles.line}>
        {names.map((name) => (
          <NativeIcon key={name} name={name} />
        ))}
      </View>
      <View style={styles.line}>
        {names.map((name) => (
          <NativeIcon key={name} name={name} color={theme.text} selected />
        ))}
      </View>
      <View style={styles.line}>
        {(["search", "scan", "qr", "chevron-left", "chevron-right"] as const).map((name) => (
          <NavigationGlyph key={name} name={name} size={24} color={theme.text} />
        ))}
        {(["loader", "sort", "alphabet", "share", "scan", "qr"] as const).map((name) => (
          <MainHeaderIcon key={name} name={name} size={24} color={theme.text} />
        ))}
      </View>
      <View style={styles.line}>
        <IconBadge name="bell" />
        <IconBadge name="bell" glass neutral={false} />
        <IconBadge name="bell" neutral={false} />
        <IconBadge name="trash" danger />
        <SuccessBadge color={theme.iconInk} />
      </View>
      <View style={styles.line}>
        {[undefined, 1, 42, 100, 1000].map((count) => (
          <UnreadBadge key={String(count)} count={count} />
        ))}
        {[undefined, 1, 42, 100].map((count) => (
          <UnreadBadge key={String(count)} count={count} compact />
        ))}
      </View>
      <View style={styles.line}>
        {["Anna", "林", "محمد", "Élise", "Ωmega", "7", ""].map((name) => (
          <Avatar key={name} name={name} />
        ))}
        <Avatar name="Hikers" groupId="g" />
        <Avatar name="Family" folder />
        <Avatar name="" folder />
        <Avatar name="Anna" size={96} />
        <Avatar name="Anna" size={32} />
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: { padding: 20, gap: 24 },
  line: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", gap: 14 },
});
