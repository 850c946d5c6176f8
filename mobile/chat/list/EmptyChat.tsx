import { StyleSheet, View } from "react-native";
import { Action } from "../../ui/Action";
import { Empty } from "../../ui/Empty";
import { useChatPage } from "../../ui/page/productContext";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { ChatHistory } from "../state/ChatHistory";
import type { ChatState } from "../state/chatState";

export interface EmptyChatProps {
  readonly conversationId: string;
  /** The page draws from messages, though from none that has a row. */
  readonly hasMessages: boolean;
  readonly state: ChatState;
  readonly history: ChatHistory;
}

/** Shown in place of rows once it is known that there are none, or none yet. */
export function EmptyChat({ conversationId, hasMessages, state, history }: EmptyChatProps) {
  const { ready, session } = useChatPage();
  const theme = useTheme();
  const { historyInitialized, bridging, historyFailed, historyLoading, olderCursor } = state;
  if (!historyInitialized || bridging || historyFailed) return null;
  // What has just come in is drawn a moment later.
  const isWaiting =
    !hasMessages &&
    session.snapshot.messages.some((held) => held.conversationId === conversationId);
  if (isWaiting) return null;
  return (
    <View style={styles.middle}>
      {/* The wallpaper may have any shade. */}
      <View style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.line }]}>
        {olderCursor === undefined ? (
          <View style={styles.note}>
            <Empty title="还没有消息" detail="发送第一条消息，开始对话。" />
          </View>
        ) : (
          <Action
            title="加载更早消息"
            secondary
            disabled={!ready || historyLoading}
            onPress={() => void history.loadOlder()}
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  /** Takes back some of the room that the note keeps in a list. */
  note: { marginVertical: -20 },
  card: {
    marginHorizontal: 24,
    borderRadius: 24,
    borderWidth: StyleSheet.hairlineWidth,
  },
  middle: {
    ...StyleSheet.absoluteFill,
    alignItems: "center",
    justifyContent: "center",
    pointerEvents: "box-none",
  },
});
