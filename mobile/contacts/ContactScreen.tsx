import { useEffect, useMemo, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { selectRecipientConversation } from "../../core/messages/chats/recipientConversation";
import type { ImRecipient } from "../../core/messages/recipient";
import { LazyPart } from "../../lib/LazyPart";
import { useNativeGroupWorkflow } from "../groups/workflow/useNativeGroupWorkflow";
import { useLocale } from "../i18n/LocaleContext";
import { useOrganizationDirectory } from "../product/folders/OrganizationProvider";
import { Action } from "../ui/Action";
import { Feedback } from "../ui/feedback/feedback";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { NavigationGlyph } from "../ui/icons/NavigationGlyph";
import type { ContactRouteTarget } from "../ui/page/contracts";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { ContactDetails } from "./ContactDetails";
import { ContactHead } from "./ContactHead";
import { contactMenu } from "./contactMenu";
import { FriendActions } from "./FriendActions";
import { CornerButton } from "./kit/CornerButton";
import { FriendRequestAction } from "./kit/FriendRequestAction";
import { ProfileMoreMenu, useMenuUnderButton } from "./kit/ProfileMoreMenu";
import { useContactActions } from "./useContactActions";
import { useContactRelationship } from "./useContactRelationship";

export interface ContactScreenProps {
  readonly contact: ContactRouteTarget;
  /** The group that the page was opened from. */
  readonly groupId?: string | undefined;
}

/** One person of the server: how the account stands to them, and what fits that. */
export function ContactScreen({ contact, groupId }: ContactScreenProps) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const locale = useLocale();
  const { snapshot, user, ready, active, push, back } = useProduct();
  const { userId, displayName, remark, isFromCard = false } = contact;
  const target = useMemo<ImRecipient>(() => ({ kind: "user", id: userId }), [userId]);
  const selectConversation = useMemo(() => selectRecipientConversation(target), [target]);
  const conversation = selectConversation(snapshot.conversations);
  const directory = useOrganizationDirectory();
  const originalTitle = directory.originalTitle(target, displayName);
  const title = directory.title(target, displayName, remark);

  const action = useAction();
  const { busy } = action;
  const { relationship, confirmed, readError, reload, expect } = useContactRelationship(
    userId,
    (change) => action.setNotice(change === "block" ? "已加入黑名单。" : "已移出黑名单。"),
  );
  const actions = useContactActions({ contact, conversation, action, expect });
  const group = useNativeGroupWorkflow(groupId ?? "");

  const isSelf = userId === user.openImUserId;
  const isFriend = relationship?.isFriend === true;
  const isBlocked = relationship?.isBlocked === true;
  const isStranger = relationship !== undefined && !isFriend && !isBlocked && !isSelf;
  const menu = useMenuUnderButton(insets.top + 260);
  const menuItems = contactMenu({
    relationship,
    isSelf,
    blocked: !ready || busy,
    confirmed,
    locale,
    clearHistory: actions.askToClearHistory,
    deleteFriend: actions.askToDelete,
    report: () => push({ kind: "report", target: { kind: "user", userId } }),
    block: actions.askToBlock,
    unblock: actions.unblock,
  });
  const unavailable = !ready || busy;
  return (
    <View ref={menu.page} collapsable={false} style={s.screen}>
      <CornerButton side="start" label={locale.t("返回")} onPress={back}>
        <NavigationGlyph
          name={locale.rtl ? "chevron-right" : "chevron-left"}
          size={22}
          color={theme.text}
        />
      </CornerButton>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[
          styles.content,
          { paddingTop: insets.top + 24, paddingBottom: insets.bottom + 32 },
        ]}
      >
        <ContactHead
          userId={userId}
          title={title}
          originalTitle={originalTitle}
          isOriginalKnown={directory.hasOriginalTitle(target)}
          isClaimed={isFromCard && !isFriend && !isSelf}
          relationship={relationship}
        />
        {isFriend ? (
          <FriendActions
            target={target}
            contact={{ ...contact, displayName: originalTitle }}
            conversation={conversation}
            busy={busy}
            withChat={actions.withChat}
            onError={action.setError}
            moreRef={menu.button}
            onMore={menu.open}
          />
        ) : null}
        {isStranger ? (
          <FriendRequestAction
            userId={userId}
            name={title}
            groupId={groupId}
            group={group}
            disabled={!confirmed || busy}
          />
        ) : null}
        {isBlocked && !isSelf ? (
          <Action
            title="移出黑名单"
            secondary
            disabled={unavailable || !confirmed}
            onPress={actions.unblock}
          />
        ) : null}
        <Feedback {...action} readError={readError} onRetry={reload} success />
        {groupId !== undefined && group.readError ? (
          <Feedback
            readError={group.readError}
            onRetry={() => void group.refresh()}
            busy={group.loading}
          />
        ) : null}
        {isFriend ? (
          <ContactDetails
            target={target}
            originalTitle={originalTitle}
            remark={remark}
            busy={busy}
            withChat={actions.withChat}
          />
        ) : null}
        {groupId === undefined ? null : (
          <GroupMemberPanel
            key={JSON.stringify([groupId, userId])}
            groupId={groupId}
            userId={userId}
          />
        )}
      </ScrollView>
      {isFriend || isSelf ? null : (
        <CornerButton
          side="end"
          label={locale.choose("更多", "More")}
          disabled={busy}
          buttonRef={menu.button}
          onPress={menu.open}
        >
          <NativeIcon name="more" size={24} color={theme.text} />
        </CornerButton>
      )}
      <ProfileMoreMenu top={menu.top} active={active} items={menuItems} onClose={menu.close} />
    </View>
  );
}

/** Only for people who were met in a group; a browser fetches it then. */
const panel = new LazyPart(
  async () => (await import("../groups/members/GroupMemberScreen")).GroupMemberScreen,
);

interface GroupMemberPanelProps {
  readonly groupId: string;
  readonly userId: string;
}

/** The person as a member of the group that their page was opened from. */
function GroupMemberPanel(props: GroupMemberPanelProps) {
  const [part, setPart] = useState({ Panel: panel.loaded });
  const { Panel } = part;
  useEffect(() => {
    if (!Panel) void panel.load().then((loaded) => setPart({ Panel: loaded }));
  }, [Panel]);
  return Panel ? <Panel {...props} embedded /> : null;
}

const styles = StyleSheet.create({ content: { gap: 4 } });
