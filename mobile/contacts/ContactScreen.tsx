import { type ReactNode, type Ref, useMemo } from "react";
import { Pressable, ScrollView, StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { type ImRecipient, selectRecipientConversation } from "../../core/index";
import { useNativeGroupWorkflow } from "../groups/groupWorkflow";
import { useLocale } from "../i18n/LocaleContext";
import { hasScreen } from "../product/availableScreens";
import { useOrganizationDirectory } from "../product/OrganizationProvider";
import type { ContactRouteTarget } from "../ui/contracts";
import { Action, Feedback, NativeIcon, s, useTheme } from "../ui/controls";
import { GlassMaterial } from "../ui/GlassMaterial";
import { NavigationGlyph } from "../ui/NavigationGlyph";
import { useProduct } from "../ui/productContext";
import { useAction } from "../ui/useAction";
import { ContactDetails } from "./ContactDetails";
import { ContactHead } from "./ContactHead";
import { contactMenu } from "./contactMenu";
import { FriendRequestAction } from "./FriendRequestAction";
import { ProfileAction } from "./ProfileAction";
import { ProfileMoreMenu, useMenuUnderButton } from "./ProfileMoreMenu";
import { useContactActions } from "./useContactActions";
import { useContactRelationship } from "./useContactRelationship";
import { useProfileMute } from "./useProfileMute";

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
  const { userId, displayName, remark } = contact;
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
  const mute = useProfileMute(target, conversation, action.setError);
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
  const { choose, rowDirection } = locale;
  const unavailable = !ready || busy;
  return (
    <View ref={menu.page} collapsable={false} style={s.screen}>
      <GlassMaterial tone="ambient" />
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
          relationship={relationship}
        />
        {isFriend ? (
          <View style={[styles.actions, { flexDirection: rowDirection }]}>
            {hasScreen("chat-search") ? (
              <ProfileAction
                title={choose("搜索", "Search")}
                icon="search"
                disabled={unavailable}
                onPress={() =>
                  actions.withChat((chat) => push({ kind: "chat-search", conversation: chat }))
                }
              />
            ) : null}
            <ProfileAction
              title={mute.muted ? choose("取消静音", "Sound on") : choose("静音", "Mute")}
              icon={mute.muted ? "bell-off" : "bell"}
              disabled={!ready}
              onPress={mute.toggle}
            />
            {hasScreen("contact-share") ? (
              <ProfileAction
                title={choose("分享", "Share")}
                icon="share"
                disabled={unavailable}
                // The private name stays private.
                onPress={() =>
                  push({
                    kind: "contact-share",
                    contact: { ...contact, displayName: originalTitle },
                  })
                }
              />
            ) : null}
            <ProfileAction
              title={choose("更多", "More")}
              icon="more"
              disabled={busy || menuItems.length === 0}
              buttonRef={menu.button}
              onPress={menu.open}
            />
          </View>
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
      </ScrollView>
      <CornerButton side="start" label={locale.t("返回")} onPress={back}>
        <NavigationGlyph
          name={locale.rtl ? "chevron-right" : "chevron-left"}
          size={22}
          color={theme.text}
        />
      </CornerButton>
      {isFriend || isSelf ? null : (
        <CornerButton
          side="end"
          label={choose("更多", "More")}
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

interface CornerButtonProps {
  readonly side: "start" | "end";
  readonly label: string;
  readonly disabled?: boolean;
  readonly buttonRef?: Ref<View>;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

/** Floats over the page, which has no title bar. */
function CornerButton({
  side,
  label,
  disabled = false,
  buttonRef,
  onPress,
  children,
}: CornerButtonProps) {
  const { top } = useSafeAreaInsets();
  const { rtl } = useLocale();
  const isLeft = (side === "start") !== rtl;
  return (
    <View
      ref={buttonRef}
      collapsable={false}
      style={[styles.corner, { top: top + 2 }, isLeft ? { left: 8 } : { right: 8 }]}
    >
      <Pressable
        role="button"
        aria-label={label}
        disabled={disabled}
        onPress={onPress}
        style={({ pressed }) => [styles.cornerButton, (pressed || disabled) && s.dim]}
      >
        {children}
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: 4 },
  actions: { paddingHorizontal: 16, paddingTop: 20, gap: 10 },
  corner: { position: "absolute", width: 44, height: 44 },
  cornerButton: { flex: 1, alignItems: "center", justifyContent: "center" },
});
