import { type ComponentProps, useRef, useState } from "react";
import { RefreshControl } from "react-native";
import { useTheme } from "./ThemeContext";

export interface PullToRefreshProps
  extends Omit<ComponentProps<typeof RefreshControl>, "onRefresh" | "refreshing"> {
  readonly onRefresh: () => Promise<unknown>;
  /** Refuses new pulls; a running refresh goes on. */
  readonly disabled?: boolean;
}

/** Give it to a list as `refreshControl`: one refresh at a time, its spinner for as long as it runs. */
export function PullToRefresh({ onRefresh, disabled = false, ...control }: PullToRefreshProps) {
  const theme = useTheme();
  const [refreshing, setRefreshing] = useState(false);
  const running = useRef(false);
  const refresh = async () => {
    if (disabled || running.current) return;
    running.current = true;
    setRefreshing(true);
    try {
      await onRefresh();
    } catch {
      // The list shows what went wrong; the spinner only ends.
    }
    running.current = false;
    setRefreshing(false);
  };
  return (
    <RefreshControl
      colors={[theme.accentText]}
      tintColor={theme.accentText}
      progressBackgroundColor={theme.surface}
      progressViewOffset={8}
      enabled={refreshing || !disabled}
      {...control}
      refreshing={refreshing}
      onRefresh={refresh}
    />
  );
}
