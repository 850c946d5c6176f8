/*
 * Shows one group's profile: its head, the chat actions, the info rows and, for a manager, the
 * public setting. useNativeGroupWorkflow supplies the details, and a placeholder fills the body
 * until they arrive. One useAction serves the head, the chat actions and the history clearing, so
 * they share a busy flag and one place for errors and notices. Clearing the history, reporting and
 * leaving are gathered by groupMenu and open from the More button.
 */
import { useEffect, useMemo } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { Locale } from "../../../core/i18n/locale";
import { selectRecipientConversation } from "../../../core/messages/chats/recipientConversation";
import type { ImRecipient } from "../../../core/messages/recipient";
import { canManageGroup } from "../../../core/social/groupPermissions";
import {
  type ProfileMenuItem,
  ProfileMoreMenu,
  useMenuUnderButton,
} from "../../contacts/kit/ProfileMoreMenu";
import { useProfileChat } from "../../contacts/kit/useProfileChat";
import { useLocale } from "../../i18n/LocaleContext";
import { useOrganizationDirectory } from "../../product/folders/OrganizationProvider";
import { OrganizationStatus } from "../../product/folders/OrganizationStatus";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { GroupProfilePlaceholder } from "../GroupProfilePlaceholder";
import { GroupPublicSetting } from "../GroupPublicSetting";
import { GroupOperationFeedback } from "../workflow/GroupOperationFeedback";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";
import { GroupActions } from "./GroupActions";
import { GroupHead } from "./GroupHead";
import { GroupInfoRows } from "./GroupInfoRows";
import { useNativeGroupExit } from "./useNativeGroupExit";

/** One group as the person sees it, and the ways to all that can be done with it. */
export function GroupScreen({ groupId }: { readonly groupId: string }) {
  const insets = useSafeAreaInsets();
  const locale = useLocale();
  const { choose } = locale;
  const { snapshot, ready, active, push, back } = useProduct();
  const workflow = useNativeGroupWorkflow(groupId);
  const { details, loading, readError, busy, blocked } = workflow;
  const action = useAction();

  // Kept as one object per group, because the selector and the effect below depend on its
  // identity; a fresh object on each render would rebuild the selector and run the effect every
  // time.
  const target = useMemo<ImRecipient>(() => ({ kind: "group", id: groupId }), [groupId]);
  const selectConversation = useMemo(() => selectRecipientConversation(target), [target]);
  const conversation = selectConversation(snapshot.conversations);
  const chat = useProfileChat(target, conversation, action);
  const directory = useOrganizationDirectory();
  // Before the details arrive, the title of a known conversation stands in, and the general
  // heading if there is none.
  const title = details
    ? directory.title(target, details.name)
    : (conversation?.title ?? choose("群资料", "Group Info"));
  const { store } = directory;
  const name = details?.name;
  // Hands over the group's own name and not the title shown, which the directory may have
  // replaced. Depending on the name alone keeps a refresh of the details that leaves it unchanged
  // from running this again.
  useEffect(() => {
    if (active && name !== undefined) store?.rememberTargets([{ target, originalTitle: name }]);
  }, [store, active, target, name]);

  // Leaves out action.busy, so a running chat action doesn't block the Manage button; the exit
  // below adds that flag for itself.
  const isBlocked = !ready || !active || busy || blocked;
  const exit = useNativeGroupExit({
    groupId,
    details,
    detailsCurrent: workflow.isCurrent,
    // Details that are being read, or could not be read, are read afresh by the exit itself.
    disabled: isBlocked || action.busy,
  });
  const menu = useMenuUnderButton(insets.top + 280);
  // Built anew on each render, so labels and disabled flags are current. It is empty while the
  // details are unknown and no exit is offered, and the More button then gets no handler.
  const menuItems = groupMenu({
    known: details !== undefined,
    joined: details?.membership === "joined",
    blocked: !ready || action.busy,
    locale,
    clearHistory: chat.askToClearHistory,
    // Opens another page and changes nothing here, so it stays available while an action runs.
    report: () => push({ kind: "report", target: { kind: "group", groupId } }),
    exit: exit.canTrigger
      ? { label: exit.label, disabled: exit.actionDisabled, onPress: exit.trigger }
      : undefined,
  });
  // Decides both the Manage button and the public setting. That setting is keyed by the group's id
  // and creation time, so its own state doesn't pass from one group to the next.
  const isManager = details !== undefined && canManageGroup(details);
  // collapsable={false} keeps this View from being flattened away on Android, so the menu's page
  // ref has a native view to point at. The exit's status sits outside the check for details and is
  // drawn even when they are missing. Feedback on a group operation is left out while settings are
  // being saved.
  return (
    <View ref={menu.page} collapsable={false} style={s.screen}>
      <Header
        title={choose("群资料", "Group Info")}
        literalTitle
        back={back}
        right={
          isManager ? (
            <HeaderButton
              title={choose("管理", "Manage")}
              disabled={isBlocked}
              onPress={() => push({ kind: "group-management", groupId })}
            />
          ) : undefined
        }
      />
      <Feedback readError={readError} error={action.error} notice={action.notice} success />
      {readError ? (
        <Action
          title={choose("重新加载群资料", "Reload Group Info")}
          secondary
          disabled={!ready || loading}
          onPress={() => void workflow.refresh()}
        />
      ) : null}
      {workflow.savingSettings ? null : (
        <GroupOperationFeedback workflow={workflow} visible={false} />
      )}
      <ScrollView contentContainerStyle={[styles.content, { paddingBottom: insets.bottom + 32 }]}>
        {details ? (
          <>
            <GroupHead details={details} title={title} action={action} />
            <GroupActions
              details={details}
              target={target}
              conversation={conversation}
              busy={action.busy}
              withChat={chat.withChat}
              onError={action.setError}
              moreRef={menu.button}
              onMore={menuItems.length > 0 ? menu.open : undefined}
            />
            <GroupInfoRows
              details={details}
              target={target}
              busy={action.busy}
              withChat={chat.withChat}
            />
            {isManager ? (
              <Section>
                <GroupPublicSetting
                  key={JSON.stringify([details.id, details.createdAtMs])}
                  details={details}
                />
              </Section>
            ) : null}
            {details.membership === "joined" ? <OrganizationStatus /> : null}
          </>
        ) : (
          <GroupProfilePlaceholder name={title} groupId={groupId} />
        )}
        {exit.statusView}
      </ScrollView>
      <ProfileMoreMenu top={menu.top} active={active} items={menuItems} onClose={menu.close} />
    </View>
  );
}

interface GroupMenuInput {
  /** The group's details are at hand. */
  readonly known: boolean;
  /**
   * Only a member is offered the clearing of the history; reporting needs no membership.
   */
  readonly joined: boolean;
  /** The session can't act now, or an action runs. */
  readonly blocked: boolean;
  readonly locale: Pick<Locale, "choose">;
  readonly clearHistory: () => void;
  readonly report: () => void;
  /** Leaving or dismissing, where that is offered. */
  readonly exit: Pick<ProfileMenuItem, "label" | "disabled" | "onPress"> | undefined;
}

/** The further actions of a group's profile. */
function groupMenu(input: GroupMenuInput): ProfileMenuItem[] {
  const { known, joined, blocked, locale, clearHistory, report, exit } = input;
  const { choose } = locale;
  const items: ProfileMenuItem[] = [];
  if (joined) {
    items.push({
      key: "clear-history",
      label: choose("清理所有历史消息", "Clear all history"),
      icon: "trash",
      danger: true,
      disabled: blocked,
      onPress: clearHistory,
    });
  }
  // The divider separates this from the clearing entry, so it is drawn only when that entry was
  // added. A visitor who hasn't joined gets the report as the first entry, without a line above
  // it.
  if (known) {
    items.push({
      key: "report",
      label: choose("举报此群组", "Report this group"),
      icon: "alert",
      danger: true,
      dividerBefore: joined,
      onPress: report,
    });
  }
  // Comes last in the menu. The key and the look are fixed here, while the spread adds the label,
  // the disabled flag and the handler from the exit hook.
  if (exit) items.push({ key: "exit-group", icon: "logout", danger: true, ...exit });
  return items;
}

const styles = StyleSheet.create({ content: { gap: 4 } });
