import { StyleSheet, View } from "react-native";
import { Action } from "../../ui/Action";

export interface MoreProps {
  /** Of the next page; without one there is no button. */
  readonly cursor: string | undefined;
  readonly busy: boolean;
  readonly onPress: () => void;
}

/** Ends a list that goes on on the server. */
export function More({ cursor, busy, onPress }: MoreProps) {
  if (cursor === undefined) return null;
  return (
    <View style={styles.block}>
      <Action title="加载更多" secondary disabled={busy} onPress={onPress} />
    </View>
  );
}

const styles = StyleSheet.create({ block: { padding: 16 } });
