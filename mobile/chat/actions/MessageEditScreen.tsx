import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { Keyboard, ScrollView, StyleSheet, Text, TextInput, View } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import { MAX_TEXT_LENGTH } from "../../../core/kernel/limits";
import type { TextMessage } from "../../../core/messages/chatMessage";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { againWhenBack } from "../../../core/session/comingBack";
import { textField } from "../../../platform/textField";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { LongText } from "../../ui/theme/LongText";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { NativeMentionTargets } from "../composer/mentionChips";
import type { ChatMemory } from "../state/ChatMemory";
import { nativeMessageCanEdit } from "../state/messageActionRules";
import { editState } from "./editState";

export interface MessageEditScreenProps {
  readonly conversation: Pick<ConversationSummary, "id" | "title">;
  /** As it was when the page was opened. */
  readonly message: TextMessage;
  readonly memory: Pick<ChatMemory, "edits">;
}

const CHECKED = bilingual("已核对操作结果。", "Operation result checked.");

/** Changes the text of a message that was sent, without losing what somebody else changed meanwhile. */
export function MessageEditScreen({ conversation, message, memory }: MessageEditScreenProps) {
  const { session, snapshot, instance, user, ready, active, back } = useProduct();
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const action = useAction();
  const { busy, run, setError, setNotice } = action;

  const receipt = session.textEditReceipt(message);
  const { edits } = memory;
  const { clientMsgId } = message;
  const [left] = useState(() => {
    const begun = edits.get(clientMsgId);
    // It was saved after all.
    return begun?.text === message.text ? undefined : begun;
  });
  const [baseline, setBaseline] = useState(receipt?.baseline ?? left?.baseline ?? message);
  const [text, setText] = useState(receipt?.request.text ?? left?.text ?? message.text);
  // Whatever takes this page away, as a notification of the chat does: it goes on where it was left.
  useEffect(() => {
    if (text === baseline.text) edits.delete(clientMsgId);
    else edits.set(clientMsgId, { baseline, text });
  }, [edits, clientMsgId, baseline, text]);
  const isOwnScope = message.scopeKey === snapshot.scope?.scopeKey;
  const found = isOwnScope
    ? session.messageById(conversation.id, message.clientMsgId, message.sentAtMs)
    : undefined;
  const current = found?.kind === "text" ? found : undefined;
  const protocol = instance.capabilities?.messageMutationProtocol;
  const isEditable = nativeMessageCanEdit(current, user.openImUserId, protocol);
  const canAct = active && ready && isEditable && !busy;
  const state = editState({ receipt, current, baseline, text });
  const { saving, unconfirmed, alreadySaved, conflict, invalid } = state;
  const isLocked = saving || unconfirmed || alreadySaved;

  const leave = () => {
    Keyboard.dismiss();
    back();
  };
  const takeUp = (version: TextMessage) => {
    setBaseline(version);
    setText(version.text);
    setError("");
  };
  const save = () =>
    void run(
      () => againWhenBack(session, undefined, () => session.editTextMessage(baseline, text)),
      () => {
        edits.delete(clientMsgId);
        leave();
      },
    );
  const check = () => {
    if (!receipt) return;
    void run(
      () => session.reconcileTextEdit(receipt.baseline),
      (confirmed) => {
        takeUp(confirmed);
        setNotice(CHECKED);
      },
    );
  };
  const keepDraft = (latest: TextMessage) => {
    setBaseline(latest);
    setError("");
    setNotice(
      bilingual(
        "已保留你的草稿，请核对后重新提交。",
        "Your draft was kept. Review it before submitting again.",
      ),
    );
  };
  const note = { color: theme.secondary, textAlign };
  return (
    <View style={s.screen}>
      <Header
        title={choose("编辑消息", "Edit Message")}
        subtitle={conversation.title}
        literalSubtitle
        back={leave}
      />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={s.form}>
        <Text style={[styles.note, note]}>
          {choose(
            "修改这条已发送的文字。聊天输入框里的草稿会保留。",
            "Update this sent text. Your chat composer draft is preserved.",
          )}
        </Text>
        {protocol !== 1 ? (
          <Notice>
            {choose("此服务器尚未开放消息编辑。", "This server has not enabled message editing.")}
          </Notice>
        ) : isEditable ? null : (
          <Notice>
            {choose(
              "原消息已不可编辑或尚未加载，请返回聊天核对。",
              "This message is no longer editable or has not loaded. Return to the chat to check.",
            )}
          </Notice>
        )}
        {ready ? null : (
          <Notice>
            {choose(
              "连接恢复后可以继续提交；你的编辑文字会保留。",
              "You can submit after the connection recovers. Your edited text is kept.",
            )}
          </Notice>
        )}
        <EditField text={text} editable={!busy && !isLocked && active} onChange={setText} />
        <Text style={[styles.note, note, invalid && { color: theme.danger }]}>
          {choose(
            "{value0} / 20000 字符；不能只包含空白。",
            "{value0} / 20000 characters; text cannot be blank.",
            { value0: text.length },
          )}
        </Text>
        {message.mentions ? (
          <>
            <NativeMentionTargets mentions={message.mentions} />
            <Text style={[styles.note, note]}>
              {choose(
                "原提及对象会保留，不会再次通知。需要更换对象，请发送新消息。",
                "Original mention targets are kept without a new notification. Send a new message to change targets.",
              )}
            </Text>
          </>
        ) : null}
        {unconfirmed ? (
          <>
            <Notice>
              {choose(
                "上次操作结果尚未确认。已保留原请求，请先核对，避免重复提交。",
                "The previous result is unconfirmed. Keep the original request and check it before submitting again.",
              )}
            </Notice>
            <Action
              title={choose("核对操作结果", "Check Result")}
              secondary
              disabled={!active || !ready || busy || receipt?.running || receipt?.checking}
              onPress={check}
            />
          </>
        ) : null}
        {receipt?.state === "confirmed" && !action.notice ? (
          <Notice>{choose("已核对操作结果。", "Operation result checked.")}</Notice>
        ) : null}
        {conflict && current ? (
          <View style={[styles.conflict, { borderColor: theme.line }]}>
            <Text role="alert" style={[styles.note, { color: theme.danger, textAlign }]}>
              {choose(
                "这条消息已在其他设备修改。请选择最新版本或保留你的草稿，再重新提交。",
                "This message changed on another device. Use the latest version or keep your draft before submitting again.",
              )}
            </Text>
            <LongText selectable style={[styles.latest, { color: theme.text, textAlign }]}>
              {current.text}
            </LongText>
            <Action
              title={choose("采用最新", "Use Latest")}
              secondary
              disabled={!canAct}
              onPress={() => {
                takeUp(current);
                setNotice("");
              }}
            />
            <Action
              title={choose("保留我的草稿", "Keep My Draft")}
              secondary
              disabled={!canAct}
              onPress={() => keepDraft(current)}
            />
          </View>
        ) : null}
        <Feedback {...action} busy={busy || saving} />
        <Action
          title={choose("保存修改", "Save Changes")}
          disabled={!canAct || isLocked || conflict || invalid || text === baseline.text}
          onPress={save}
        />
        {/* What was begun earlier may not be wanted any more. */}
        {left ? (
          <Action
            title={choose("放弃此草稿", "Discard Draft")}
            secondary
            disabled={busy || isLocked || conflict || text === baseline.text}
            onPress={() => setText(baseline.text)}
          />
        ) : null}
        <Action
          title={choose("返回聊天", "Back to Chat")}
          secondary
          disabled={busy}
          onPress={leave}
        />
      </ScrollView>
    </View>
  );
}

function Notice({ children }: { readonly children: ReactNode }) {
  const theme = useTheme();
  const { textAlign } = useLocale();
  return (
    <Text aria-live="polite" style={[styles.notice, { color: theme.text, textAlign }]}>
      {children}
    </Text>
  );
}

interface EditFieldProps {
  readonly text: string;
  readonly editable: boolean;
  readonly onChange: (text: string) => void;
}

function EditField({ text, editable, onChange }: EditFieldProps) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const messageSize = textField.letterSize(useProduct().preferences.messageSize);
  const field = useRef<TextInput>(null);
  // Its height follows the text.
  useLayoutEffect(() => {
    if (field.current) textField.fitHeight(field.current);
  }, [text]);
  return (
    <TextInput
      ref={field}
      multiline
      maxLength={MAX_TEXT_LENGTH}
      // Else a browser keeps what was typed in the files of its session.
      autoComplete="off"
      aria-label={choose("编辑消息正文", "Edited message text")}
      editable={editable}
      value={text}
      onChangeText={onChange}
      style={[
        s.field,
        styles.field,
        { fontSize: messageSize, lineHeight: messageSize + 6, textAlign },
        { color: theme.text, backgroundColor: theme.surface },
        { borderColor: theme.line, outlineColor: theme.accentText },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  note: { fontSize: 13, lineHeight: 19 },
  notice: { fontSize: 14, lineHeight: 20 },
  latest: { fontSize: 15, lineHeight: 21 },
  conflict: { padding: 14, gap: 12, borderWidth: 1, borderRadius: 16 },
  field: { minHeight: 180, maxHeight: 360, textAlignVertical: "top" },
});
