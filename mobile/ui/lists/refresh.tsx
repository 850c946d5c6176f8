import { useRef, useState } from "react";
import type { ViewProps } from "react-native";
import { PullControl } from "../../../platform/PullControl";
import { useLocale } from "../../i18n/LocaleContext";
import { useTheme } from "../theme/ThemeContext";

export interface PullToRefreshProps extends ViewProps {
  readonly onRefresh: () => Promise<unknown>;
  /** Refuses new pulls; a running refresh goes on. */
  readonly disabled?: boolean;
}

/** Give it to a list as `refreshControl`: one refresh at a time, its spinner for as long as it runs. */
export function PullToRefresh({ onRefresh, disabled = false, ...control }: PullToRefreshProps) {
  const theme = useTheme();
  const { choose } = useLocale();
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
    <PullControl
      color={theme.accentText}
      background={theme.surface}
      label={choose("重新加载", "Reload")}
      enabled={refreshing || !disabled}
      {...control}
      refreshing={refreshing}
      onRefresh={refresh}
    />
  );
}
