import { StyleSheet, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";

export interface ListFooterProps {
  readonly failed: number;
  readonly canRetry: boolean;
  readonly onRetry: () => void;
  readonly hasMore: boolean;
  readonly canLoad: boolean;
  readonly onLoad: () => void;
}

export function ListFooter({
  failed,
  canRetry,
  onRetry,
  hasMore,
  canLoad,
  onLoad,
}: ListFooterProps) {
  const { choose } = useLocale();
  if (failed === 0 && !hasMore) return null;
  return (
    <View style={styles.footer}>
      {failed > 0 ? (
        <Action
          title={choose("重试未加载的 {value0} 个聊天", "Retry {value0} Unloaded Chats", {
            value0: failed,
          })}
          secondary
          disabled={!canRetry}
          onPress={onRetry}
        />
      ) : null}
      {hasMore ? (
        <Action title="加载更多聊天" secondary disabled={!canLoad} onPress={onLoad} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ footer: { padding: 16, gap: 10 } });
