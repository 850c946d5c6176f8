/*
 * Catches errors thrown while its children are drawn and shows a message with a reload button in
 * their place. An error sets the failed flag, and the button clears it, which mounts the children
 * anew.
 */
import { Component, type ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "./Action";
import { useTheme } from "./theme/ThemeContext";

/**
 * Without onBack the failure page offers reloading alone.
 */
export interface DrawingBoundaryProps {
  readonly children: ReactNode;
  /** Leads away from what can't be drawn. */
  readonly onBack?: (() => void) | undefined;
}

/** An error while drawing ends here: it takes away what stands inside, and nothing around it. */
export class DrawingBoundary extends Component<DrawingBoundaryProps, { readonly failed: boolean }> {
  override state = { failed: false };

  /**
   * React calls this when something below throws while rendering. Errors in event handlers or in
   * promises don't come here.
   */
  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    // The failed children were unmounted, so after a reload their state starts afresh. If they
    // throw again, the failure page returns.
    if (!this.state.failed) return this.props.children;
    return (
      <DrawingFailure
        onReload={() => this.setState({ failed: false })}
        onBack={this.props.onBack}
      />
    );
  }
}

interface DrawingFailureProps {
  readonly onReload: () => void;
  readonly onBack: (() => void) | undefined;
}

/**
 * Drawn by the boundary itself, so an error in here goes to the next boundary above. Theme and
 * locale must therefore be provided outside.
 */
function DrawingFailure({ onReload, onBack }: DrawingFailureProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  return (
    <View style={styles.page}>
      <Text role="alert" style={[styles.message, { color: theme.text }]}>
        {choose("加载失败，点击重试", "Unable to load. Tap to retry")}
      </Text>
      <Action title={choose("重新加载", "Reload")} onPress={onReload} />
      {onBack ? <Action secondary title={choose("返回", "Back")} onPress={onBack} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: "center", justifyContent: "center", padding: 28, gap: 12 },
  message: { fontSize: 16, lineHeight: 24, textAlign: "center" },
});
