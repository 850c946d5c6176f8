import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { PinnedChatState } from "../../core/messages/pins/pinnedChatState";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { useChatPage } from "../ui/page/productContext";
import { NoticeCard } from "./composer/NoticeCard";
import { HistoryBridgeDiagnostics } from "./HistoryBridgeDiagnostics";
import type { ChatHistory } from "./state/ChatHistory";
import type { ChatPage } from "./state/ChatPage";
import { CHAT_HEADER_HEIGHT } from "./state/chatLayout";
import type { ChatState } from "./state/chatState";

export interface ChatNoticesProps {
  readonly page: ChatPage;
  readonly state: ChatState;
  readonly history: ChatHistory;
  readonly pins: PinnedChatState;
  /** The bar of pinned messages; its height pushes the rows down. */
  readonly bar: ReactNode;
  readonly recovery: ReactNode;
  readonly nameFailed: boolean;
  readonly onRetryRead: () => void;
}

/** What hangs below the header: pins first, then whatever went wrong with a way to try again. */
export function ChatNotices(props: ChatNoticesProps) {
  const { page, state, history, pins, nameFailed } = props;
  const { active, ready } = useChatPage();
  const { top } = useSafeAreaInsets();
  const { choose, t } = useLocale();
  const measureBar = (height: number) => page.change({ pinsHeight: height });
  return (
    <View style={[styles.column, { top: top + CHAT_HEADER_HEIGHT }]}>
      <View
        style={styles.through}
        onLayout={({ nativeEvent }) => measureBar(Math.round(nativeEvent.layout.height))}
      >
        {props.bar}
      </View>
      {nameFailed ? <NoticeCard text={t("好友原名尚未核对，请稍后重试。")} /> : null}
      {props.recovery}
      {state.historyFailed ? (
        <FailedUpdate
          retry={choose("重试更新消息", "Retry updating messages")}
          disabled={!ready || state.historyLoading}
          onRetry={history.retry}
        />
      ) : null}
      {pins.historyError ? (
        <FailedUpdate
          retry="重新加载"
          disabled={!ready || pins.busy}
          onRetry={() => {
            if (pins.failedDirection) void page.pins.more(pins.failedDirection);
          }}
        />
      ) : null}
      {state.markReadFailed && state.atBottom ? (
        <NoticeCard>
          <Action
            title={choose("重试", "Retry")}
            secondary
            disabled={!ready}
            onPress={props.onRetryRead}
          />
        </NoticeCard>
      ) : null}
      <HistoryBridgeDiagnostics
        timing={active && state.historyFailed ? history.timer.snapshot : undefined}
      />
    </View>
  );
}

interface FailedUpdateProps {
  readonly retry: string;
  readonly disabled: boolean;
  readonly onRetry: () => void;
}

function FailedUpdate({ retry, disabled, onRetry }: FailedUpdateProps) {
  const { choose } = useLocale();
  return (
    <NoticeCard
      alert
      text={choose(
        "消息更新未完成，已有消息仍可查看。",
        "Messages could not update. Cached messages are still available.",
      )}
    >
      <Action title={retry} secondary disabled={disabled} onPress={onRetry} />
    </NoticeCard>
  );
}

const styles = StyleSheet.create({
  column: { position: "absolute", left: 0, right: 0, zIndex: 4, pointerEvents: "box-none" },
  through: { pointerEvents: "box-none" },
});
