import { type RefObject, useCallback } from "react";
import type { TextInput, View } from "react-native";
import { isForwardableMessage } from "../../core/session/forwarding";
import type { GroupDetails } from "../../core/social/groupRecords";
import type { ChatViewValue } from "../ui/lists/VisibleKeyStore";
import { useStore } from "../ui/page/useStore";
import { isDeletable } from "./actions/deleteMessages";
import { SelectionBar } from "./actions/SelectionBar";
import type { ChatSelection } from "./actions/useSelection";
import { ChatComposer } from "./composer/ChatComposer";
import type { SendingRules } from "./composer/sendingRules";
import type { ChatPage } from "./state/ChatPage";
import type { ComposerEvents } from "./state/ChatSending";
import { type ChatState, isCovered } from "./state/chatState";

export interface ChatDockProps {
  readonly page: ChatPage;
  readonly state: ChatState;
  readonly group: GroupDetails | undefined;
  readonly rules: SendingRules;
  readonly selection: ChatSelection;
  readonly onDeleteSelected: () => void;
  readonly closePickers: RefObject<() => void>;
  readonly blurTarget: RefObject<View | null>;
  readonly closedComposerBottom: number;
  readonly onPanelHeight: (height: number) => void;
  readonly busy: ChatViewValue<boolean>;
  readonly events: ComposerEvents;
}

/** The composer, or the actions for the selected messages in its place. */
export function ChatDock(props: ChatDockProps) {
  const { page, state, rules, selection } = props;
  const busy = useStore(props.busy, props.busy.get);
  const setInput = useCallback(
    (input: TextInput | null) => {
      page.input = input;
    },
    [page],
  );
  const setHeight = useCallback((dockHeight: number) => page.change({ dockHeight }), [page]);
  const covered = isCovered(state);
  return (
    <ChatComposer
      conversation={page.conversation}
      memory={page.memory}
      group={props.group}
      groupWritable={rules.groupWritable}
      canSend={rules.canSend}
      maySendMedia={rules.maySendMedia}
      canSendMedia={rules.canSendMedia}
      deletedPeer={rules.deletedPeer}
      mentionsVisible={state.appActive && !covered}
      closePickers={props.closePickers}
      panelBackEnabled={!covered}
      input={setInput}
      composerBlurTarget={props.blurTarget}
      closedComposerBottom={props.closedComposerBottom}
      setComposerDockHeight={setHeight}
      onPanelHeight={props.onPanelHeight}
      events={props.events}
      showLatest={!state.atBottom || page.hasPinnedWindow}
      selectionActions={
        state.selectMode ? (
          <SelectionBar
            count={state.selection.size}
            canDelete={!busy && selection.messages.some(isDeletable)}
            canForward={!busy && selection.messages.some(isForwardableMessage)}
            onDelete={props.onDeleteSelected}
            onForward={() =>
              page.change({ forwarding: selection.messages.filter(isForwardableMessage) })
            }
          />
        ) : undefined
      }
    />
  );
}
