import { useCallback, useEffect, useState } from "react";
import { Keyboard, ScrollView, View } from "react-native";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { Contact } from "../../core/social/contacts/contacts";
import { MAX_INITIAL_GROUP_FRIENDS } from "../../core/social/createGroupInput";
import { digest } from "../../platform/digest";
import { Action } from "../ui/Action";
import { Field } from "../ui/Field";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { s } from "../ui/theme/styles";
import { type GroupCreationRequest, resolveNativeGroupCreation } from "./creationReceipt";
import { GroupContactPicker } from "./GroupContactPicker";

const MAX_NAME = 128;

export interface CreateGroupScreenProps {
  /** The page is the top page of the front tab. */
  readonly routeVisible: boolean;
  /** Leads to the new group. */
  readonly onCreated: (chat: ConversationSummary) => void;
}

/** Names a new group and picks its first members. A creation without an answer is checked, and sent again if it never came. */
export function CreateGroupScreen({ routeVisible, onCreated }: CreateGroupScreenProps) {
  const product = useProduct();
  const { session, snapshot, ready, active, back } = product;
  const { creationReceipt: receipt, setCreationReceipt } = product;
  const [typed, setTyped] = useState("");
  const [initial, setInitial] = useState<readonly Contact[]>([]);
  const [pickerScope, setPickerScope] = useState<string>();
  const action = useAction();
  const { busy } = action;
  const scope = JSON.stringify([snapshot.scope?.scopeKey ?? null, snapshot.generation]);
  const name = receipt?.input.name ?? typed;
  const title = receipt ? (receipt.created ? "打开群聊" : "核对创建结果") : "创建群组";
  // The steps on the way are no offers: the button keeps its words until the outcome is known.
  const [heldTitle, setHeldTitle] = useState<string>();

  const clear = useCallback(() => {
    setTyped("");
    setInitial([]);
  }, []);
  useEffect(() => {
    if (!routeVisible) clear();
  }, [routeVisible, clear]);
  useEffect(() => {
    if (active) return;
    setPickerScope(undefined);
    setHeldTitle(undefined);
  }, [active]);

  const resolve = async (request: GroupCreationRequest) => {
    const { clientRequestId } = "submit" in request ? request.submit : request.check.input;
    const { id } = await resolveNativeGroupCreation(session, request, setCreationReceipt);
    const chat = await session.openConversation({ kind: "group", id });
    // Also when nobody waits for it any more: the group is among the chats.
    setCreationReceipt((held) =>
      held?.input.clientRequestId === clientRequestId ? undefined : held,
    );
    return chat;
  };
  const finish = (chat: ConversationSummary) => {
    onCreated(chat);
    clear();
  };
  const run = (request: GroupCreationRequest) => {
    setHeldTitle(title);
    void action.run(
      () =>
        resolve(request).catch((cause) => {
          setHeldTitle(undefined);
          throw cause;
        }),
      finish,
    );
  };
  const press = () => {
    Keyboard.dismiss();
    if (receipt) run({ check: receipt });
    else setPickerScope(scope);
  };
  const submit = (contacts: Contact[]) => {
    setPickerScope(undefined);
    if (!active || !ready || receipt || typed.trim() === "" || contacts.length === 0) return;
    setInitial(contacts);
    const input = {
      clientRequestId: digest.randomUuid(),
      numberFormat: "short",
      name: typed.trim(),
      memberUserIds: contacts.map(({ userId }) => userId),
    } as const;
    run({ submit: input });
  };
  return (
    <View style={s.screen}>
      <Header title="新建群组" back={back} />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={s.form}>
        <Field
          label="群名称"
          value={name}
          onChangeText={setTyped}
          maxLength={MAX_NAME}
          editable={!receipt && !busy}
        />
        <Action
          title={heldTitle ?? title}
          disabled={!ready || busy || name.trim() === ""}
          onPress={press}
        />
        <Feedback
          error={action.error}
          inlineNotice={
            receipt && !receipt.created && action.error
              ? "创建结果尚未确认，已保留原参数。请核对原群，避免重复创建。"
              : undefined
          }
        />
      </ScrollView>
      {active && !receipt && pickerScope === scope ? (
        <GroupContactPicker
          key={scope}
          mode="create"
          scope={scope}
          initial={initial}
          limit={MAX_INITIAL_GROUP_FRIENDS}
          close={() => setPickerScope(undefined)}
          create={submit}
        />
      ) : null}
    </View>
  );
}
