import { StyleSheet, View } from "react-native";
import { Avatar } from "../ui/Avatar";
import { useProduct } from "../ui/page/productContext";
import { RowsPlaceholder } from "../ui/RowsPlaceholder";
import { decoration } from "../ui/theme/hidden";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { UnbrokenText } from "../ui/theme/UnbrokenText";

export interface GroupProfilePlaceholderProps {
  readonly name: string;
  readonly groupId: string;
}

/** Stands in for the profile of a group while it is read for the first time. */
export function GroupProfilePlaceholder({ name, groupId }: GroupProfilePlaceholderProps) {
  const theme = useTheme();
  const { ready } = useProduct();
  const fill = { backgroundColor: theme.field };
  return (
    <View style={styles.page}>
      <View style={styles.head}>
        <Avatar name={name} groupId={groupId} size={112} readEnabled={false} />
        <UnbrokenText role="heading" aria-level={2} style={[s.profileName, { color: theme.text }]}>
          {name}
        </UnbrokenText>
        {ready ? (
          <>
            <View {...decoration} style={[styles.bar, fill]} />
            <View {...decoration} style={[styles.block, fill]} />
          </>
        ) : null}
      </View>
      <RowsPlaceholder />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { paddingTop: 24, gap: 16 },
  head: { alignItems: "center", paddingHorizontal: 24, gap: 12 },
  bar: { width: 140, height: 14, borderRadius: 7 },
  block: { alignSelf: "stretch", height: 68, borderRadius: 18 },
});
