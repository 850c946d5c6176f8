import type { ReactNode } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { Header } from "../../ui/Header";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface PolicyPageProps {
  readonly title: string;
  readonly back?: () => void;
  readonly children: ReactNode;
}

/** The whole of a window that shows a server's rules. */
export function PolicyPage({ title, back, children }: PolicyPageProps) {
  const theme = useTheme();
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={[s.screen, { backgroundColor: theme.background, paddingBottom: bottom }]}>
      <Header title={title} literalTitle back={back} />
      <ScrollView contentContainerStyle={[s.form, styles.column]}>{children}</ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  /** Lines stay short enough to read in a wide window. */
  column: { width: "100%", maxWidth: 640, alignSelf: "center" },
});
