import { StyleSheet, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { Empty } from "./Empty";
import { useProduct } from "./page/productContext";
import { PHASE_LABELS } from "./page/texts";
import { decoration } from "./theme/hidden";
import { useTheme } from "./theme/ThemeContext";

/** Grey rows while a list is read for the first time; what it waits for while there is no connection. */
export function RowsPlaceholder({ count = 4 }: { readonly count?: number }) {
  const { field } = useTheme();
  const { rowDirection, rtl } = useLocale();
  const { ready, snapshot } = useProduct();
  if (!ready) return <Empty title={PHASE_LABELS[snapshot.phase]} icon="server" />;
  const fill = { backgroundColor: field };
  return (
    <View {...decoration} style={styles.rows}>
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
        <View key={index} style={[styles.row, { flexDirection: rowDirection }]}>
          <View style={[styles.avatar, fill]} />
          <View style={[styles.bars, { alignItems: rtl ? "flex-end" : "flex-start" }]}>
            <View style={[styles.title, fill]} />
            <View style={[styles.subtitle, fill]} />
          </View>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  rows: { pointerEvents: "none" },
  row: { paddingHorizontal: 14, paddingVertical: 12, gap: 16, alignItems: "center" },
  avatar: { width: 52, height: 52, borderRadius: 26 },
  bars: { flex: 1, gap: 8 },
  title: { width: "46%", height: 14, borderRadius: 7 },
  subtitle: { width: "72%", height: 12, borderRadius: 6 },
});
