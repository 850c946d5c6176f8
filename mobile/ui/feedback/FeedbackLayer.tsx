import { type ReactNode, useCallback, useEffect, useMemo, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useLatest } from "../page/useLatest";
import { FeedbackCard } from "./FeedbackCard";
import { NoticeContext } from "./FeedbackNotice";
import { type NoticeEntry, visibleNotice, withNotice, withoutNotice } from "./noticeList";
import { type Prompt, PromptContext, type PromptRecord, PromptWindow } from "./prompt";

export interface FeedbackLayerProps {
  readonly children?: ReactNode;
  /** While false nothing shows: notices withdraw, an open question closes. */
  readonly active?: boolean;
  /** Height at the bottom that notices keep clear of. */
  readonly bottomInset?: number;
}

/** Shows the notices and questions of the screens inside it. */
export function FeedbackLayer({ children, active = true, bottomInset = 0 }: FeedbackLayerProps) {
  const insets = useSafeAreaInsets();
  const [notices, setNotices] = useState<readonly NoticeEntry[]>([]);
  const [prompt, setPrompt] = useState<PromptRecord>();
  const isActive = useLatest(active);

  const registry = useMemo(
    () => ({
      active,
      put: (entry: NoticeEntry) => setNotices((current) => withNotice(current, entry)),
      remove: (id: string) => setNotices((current) => withoutNotice(current, id)),
    }),
    [active],
  );
  const close = useCallback(
    (closed: PromptRecord) => setPrompt((current) => (current === closed ? undefined : current)),
    [],
  );
  const ask = useCallback<Prompt>(
    (title, message, buttons = [], options = {}) => {
      const record = { title, message, buttons, options };
      if (isActive.current) setPrompt(record);
      return () => close(record);
    },
    [close, isActive],
  );
  useEffect(() => {
    if (!active) setPrompt(undefined);
  }, [active]);

  const notice = active ? visibleNotice(notices) : undefined;
  useEffect(() => {
    notice?.shown();
  }, [notice]);
  return (
    <NoticeContext value={registry}>
      <PromptContext value={ask}>
        <View style={styles.layer}>
          {children}
          {notice ? (
            <View
              style={[
                styles.notice,
                { top: insets.top, bottom: Math.max(insets.bottom, bottomInset) },
              ]}
            >
              <FeedbackCard
                key={notice.id}
                tone={notice.tone}
                message={notice.message}
                onDismiss={notice.dismiss}
                focusOnError
              />
            </View>
          ) : null}
        </View>
        {active && prompt ? <PromptWindow prompt={prompt} close={() => close(prompt)} /> : null}
      </PromptContext>
    </NoticeContext>
  );
}

const styles = StyleSheet.create({
  layer: { flex: 1 },
  notice: {
    position: "absolute",
    left: 24,
    right: 24,
    zIndex: 100,
    justifyContent: "center",
    pointerEvents: "box-none",
  },
});
