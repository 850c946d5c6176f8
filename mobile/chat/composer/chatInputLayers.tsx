import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { FeedbackLayer } from "../../ui/feedback/FeedbackLayer";
import type { ChatViewValue } from "../../ui/lists/VisibleKeyStore";
import { useStore } from "../../ui/page/useStore";

/** The height that the keyboard or a panel of the composer covers at the bottom of the chat. */
export type PanelInset = ChatViewValue<number>;

const useInset = (inset: PanelInset) => useStore(inset, inset.get);

interface ChatInputFeedbackProps {
  readonly inset: PanelInset;
  readonly active: boolean;
  readonly children: ReactNode;
}

/** Notices of the chat keep clear of the composer's panel. */
export const ChatInputFeedback = ({ inset, active, children }: ChatInputFeedbackProps) => (
  <FeedbackLayer active={active} bottomInset={useInset(inset)}>
    {children}
  </FeedbackLayer>
);

/** Takes the covered height away from the list above it. */
export const ChatInputSpace = ({ inset }: { readonly inset: PanelInset }) => (
  <View nativeID="pelio-chat-input-space" style={[styles.space, { height: useInset(inset) }]} />
);

interface ChatToastPositionProps {
  readonly inset: PanelInset;
  readonly bottom: number;
  readonly children: ReactNode;
}

export const ChatToastPosition = ({ inset, bottom, children }: ChatToastPositionProps) => (
  <View style={[styles.toast, { bottom: useInset(inset) + bottom }]}>{children}</View>
);

const styles = StyleSheet.create({
  space: { pointerEvents: "none" },
  toast: {
    position: "absolute",
    left: 24,
    right: 24,
    zIndex: 120,
    alignItems: "center",
    pointerEvents: "none",
  },
});
