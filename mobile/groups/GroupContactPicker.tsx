import { useCallback, useMemo, useState } from "react";
import { Keyboard, ScrollView, StyleSheet, View } from "react-native";
import type { Contact } from "../../core/social/contacts/contacts";
import type { GroupDetails } from "../../core/social/groupRecords";
import {
  canSendFriendInvite,
  friendInvitationSelection,
  sendFriendInvitations,
} from "../../core/social/workflows/friendInvitations";
import {
  type InvitationSendStatus,
  MAX_SHARED_CHATS,
} from "../../core/social/workflows/shareGroupInvitation";
import type { RenderContact } from "../contacts/kit/ContactLayer";
import { IndexedContacts } from "../contacts/kit/IndexedContacts";
import { useContactTitle } from "../contacts/kit/useContactTitle";
import { useLocale } from "../i18n/LocaleContext";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { HeaderButton } from "../ui/HeaderButton";
import { ListSearchField } from "../ui/lists/SearchPanes";
import { createSearchDraft } from "../ui/lists/searchDraft";
import { sideways } from "../ui/lists/sideways";
import { useKeptPages } from "../ui/lists/useKeptPages";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { useTheme } from "../ui/theme/ThemeContext";
import { BottomSheet } from "./BottomSheet";
import { ContactChoice } from "./ContactChoice";
import { PickedContact } from "./PickedContact";
import { useSheetMotion } from "./useSheetMotion";

interface PickerProps {
  /** Names this sheet; another one begins anew. */
  readonly scope: string;
  /** The sheet was closed without a result. */
  readonly close: () => void;
}

interface CreatePickerProps extends PickerProps {
  readonly mode: "create";
  readonly initial: readonly Contact[];
  readonly limit: number;
  /** The sheet was closed with these friends, in the order they were picked. */
  readonly create: (contacts: Contact[]) => void;
}

interface InvitePickerProps extends PickerProps {
  readonly mode: "invite";
  readonly details: GroupDetails;
  /** Every friend has got the invitation, and the sheet was closed. */
  readonly sent: () => void;
}

export type GroupContactPickerProps = CreatePickerProps | InvitePickerProps;

const PAGE = 30;
const NO_CONTACTS: readonly Contact[] = [];

/** A sheet to pick friends in: the first members of a new group, or those who get a group's invitation. */
export function GroupContactPicker(props: GroupContactPickerProps) {
  const { scope, mode } = props;
  const theme = useTheme();
  const { choose, t, rowDirection } = useLocale();
  const { session, snapshot, instance, ready, active } = useProduct();
  const { contactsRevision, recoveryRevision } = snapshot;
  const initial = mode === "create" ? props.initial : NO_CONTACTS;
  const limit = mode === "create" ? props.limit : MAX_SHARED_CHATS;
  const [picked, setPicked] = useState<ReadonlyMap<string, Contact>>(
    () => new Map(initial.map((contact) => [contact.userId, contact])),
  );
  const [statuses, setStatuses] = useState<ReadonlyMap<string, InvitationSendStatus>>(new Map());
  const [draft] = useState(createSearchDraft);
  const action = useAction(scope);
  const { busy } = action;
  // Nobody has to wait for the line here: what is left goes out when it is back.
  const isHeld = busy && ready;
  const motion = useSheetMotion(isHeld, props.close);
  const titleFor = useContactTitle();
  const page = useKeptPages({
    load: (cursor: string | undefined) =>
      session.listFriends({ limit: PAGE, ...(cursor !== undefined && { cursor }) }),
    keyOf: userIdOf,
    list: scope,
    revision: ready && active ? `${contactsRevision}:${recoveryRevision}` : undefined,
  });
  const { recipients, unresolved } = friendInvitationSelection([...picked.keys()], statuses);

  const { isClosing } = motion;
  const toggle = useCallback(
    (contact: Contact) => {
      if (busy || isClosing.current) return;
      const { userId } = contact;
      setPicked((current) => {
        const next = new Map(current);
        if (next.delete(userId)) return next;
        const mayAdd = next.size < limit && canSendFriendInvite(statuses.get(userId));
        return mayAdd ? next.set(userId, contact) : current;
      });
    },
    [busy, isClosing, limit, statuses],
  );
  const isFull = picked.size >= limit;
  const renderContact = useCallback<RenderContact>(
    (contact, title, visible, dividerBefore) => {
      const result = statuses.get(contact.userId);
      const checked = picked.has(contact.userId);
      const isClosed = !checked && (isFull || !canSendFriendInvite(result));
      return (
        <ContactChoice
          contact={contact}
          title={title}
          visible={visible}
          dividerBefore={dividerBefore}
          result={result}
          checked={checked}
          disabled={busy || !ready || isClosed}
          toggle={toggle}
        />
      );
    },
    [statuses, picked, isFull, busy, ready, toggle],
  );

  const invite = ({ details, sent }: InvitePickerProps) => {
    Keyboard.dismiss();
    const invitation = {
      instanceId: instance.instanceId,
      groupId: details.id,
      groupCreatedAtMs: details.createdAtMs,
      name: details.name,
      presentation: "link",
    } as const;
    const report = (userId: string, status: InvitationSendStatus) =>
      setStatuses((current) => new Map(current).set(userId, status));
    void action.run(
      () => sendFriendInvitations(session, invitation, recipients, report),
      (isComplete) => {
        if (isComplete && !unresolved) motion.finish(sent);
      },
    );
  };
  const confirm = () => {
    if (!ready || recipients.length === 0 || isClosing.current) return;
    if (props.mode === "create") motion.finish(() => props.create([...picked.values()]));
    else invite(props);
  };

  const notice = useMemo(() => {
    if (mode === "create" && isFull) {
      return choose(
        "一次建群最多可选择 {value0} 位好友。",
        "You can select up to {value0} friends when creating a group.",
        { value0: limit },
      );
    }
    if (unresolved) {
      return choose(
        "发送结果尚未确认，请在会话中核对。",
        "Delivery is unconfirmed. Check the conversation.",
      );
    }
    const isAnyLost = [...statuses.values()].some(
      ({ status }) => status === "not-sent" || status === "rejected",
    );
    return isAnyLost ? choose("分享失败，请重试。", "Share failed. Please try again.") : undefined;
  }, [mode, isFull, limit, unresolved, statuses, choose]);

  const title =
    mode === "create"
      ? choose("选择好友", "Choose friends for group")
      : choose("邀请好友", "Invite Friends");
  return (
    <BottomSheet motion={motion} label={title}>
      <Header
        includeTopInset={false}
        title={title}
        literalTitle
        left={
          <HeaderButton
            title={t(busy ? "关闭" : "取消")}
            disabled={isHeld}
            onPress={motion.dismiss}
          />
        }
        right={
          <HeaderButton
            title={choose("完成", "Done")}
            color={theme.accentText}
            disabled={busy || !ready || recipients.length === 0}
            onPress={confirm}
          />
        }
      />
      {/* Also without anybody: the next tap would hit another friend if the rows moved. */}
      <ScrollView
        horizontal
        {...sideways}
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        style={styles.strip}
        contentContainerStyle={[styles.picked, { flexDirection: rowDirection }]}
      >
        {[...picked.values()].map((contact) => (
          <PickedContact
            key={contact.userId}
            contact={contact}
            titleFor={titleFor}
            disabled={busy}
            toggle={toggle}
          />
        ))}
      </ScrollView>
      <View style={styles.search}>
        <ListSearchField
          draft={draft}
          placeholder={page.cursor === undefined ? "搜索联系人" : "搜索已加载的联系人"}
        />
      </View>
      <Feedback inlineNotice={action.error || notice} />
      <View style={styles.friends}>
        <IndexedContacts
          page={page}
          titleFor={titleFor}
          draft={draft}
          scope={scope}
          enabled={ready}
          renderContact={renderContact}
        />
      </View>
    </BottomSheet>
  );
}

const userIdOf = ({ userId }: Contact): string => userId;

const styles = StyleSheet.create({
  // Above the keyboard of a small phone there is room only for the friend who was searched for.
  strip: { flexGrow: 0, flexShrink: 99 },
  friends: { flexGrow: 1, flexShrink: 1, flexBasis: 100 },
  picked: { minHeight: 70, paddingHorizontal: 16, paddingTop: 12, gap: 10 },
  search: { paddingTop: 10 },
});
