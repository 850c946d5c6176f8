import { useMemo, useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import {
  type GroupInvitation,
  groupInvitationLink,
} from "../../../core/social/contacts/groupInvitationLink";
import { canReadGroupMembers } from "../../../core/social/groupPermissions";
import { useNativeGroupWorkflow } from "../../groups/workflow/useNativeGroupWorkflow";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Avatar } from "../../ui/Avatar";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";
import { GroupShareChooser } from "./GroupShareChooser";
import { qrImage } from "./qrImage";
import { useBackAfterShare } from "./useBackAfterShare";

type Presentation = GroupInvitation["presentation"];

/** The way into a group for others: a code to scan, and an invitation to send into chats. */
export function GroupSharingScreen({ groupId }: { readonly groupId: string }) {
  const { instance, snapshot, ready, active, back } = useProduct();
  const { choose } = useLocale();
  const theme = useTheme();
  const { details, loading, readError, refresh } = useNativeGroupWorkflow(groupId);
  const { generation, scope } = snapshot;
  const login = JSON.stringify([scope?.scopeKey, generation, groupId, details?.createdAtMs]);
  const action = useAction(login);
  const [chooser, setChooser] = useState<{ presentation: Presentation; login: string }>();
  const leave = useBackAfterShare();
  const isOpen =
    active && ready && details !== undefined && canReadGroupMembers(details) && !readError;

  const { instanceId } = instance;
  const { createdAtMs, name } = details ?? {};
  const invitationAs = (presentation: Presentation): GroupInvitation | undefined =>
    createdAtMs === undefined || name === undefined
      ? undefined
      : { instanceId, groupId, groupCreatedAtMs: createdAtMs, name, presentation };
  const code = useMemo(() => {
    if (createdAtMs === undefined || name === undefined) return undefined;
    try {
      return qrImage(
        groupInvitationLink({
          instanceId,
          groupId,
          groupCreatedAtMs: createdAtMs,
          name,
          presentation: "qr",
        }),
      );
    } catch {
      // The page says so in place of the code.
      return undefined;
    }
  }, [instanceId, groupId, createdAtMs, name]);

  // It belongs to one sign-in, one group as it was, and the page's time in front.
  if (chooser && !active) setChooser(undefined);
  const shown = chooser?.login === login ? chooser.presentation : undefined;
  const invitation = shown && invitationAs(shown);
  const share = (presentation: Presentation) => setChooser({ presentation, login });
  return (
    <View style={s.screen}>
      <Header title={choose("分享群组", "Share group")} literalTitle back={back} />
      <ScrollView contentContainerStyle={[s.listContent, styles.column]}>
        {details ? (
          <>
            <Avatar name={details.name} groupId={groupId} size={72} readEnabled={active} />
            <UnbrokenText
              role="heading"
              aria-level={2}
              style={[s.profileName, { color: theme.text }]}
            >
              {details.name}
            </UnbrokenText>
            {code ? (
              <View style={styles.card}>
                <NativeImage source={code} style={styles.code} />
              </View>
            ) : (
              <Text role="alert" style={[styles.explanation, { color: theme.danger }]}>
                {choose(
                  "暂时无法生成二维码，请返回后重试。",
                  "Could not create the QR code. Go back and try again.",
                )}
              </Text>
            )}
          </>
        ) : null}
        <Text style={[styles.explanation, { color: theme.secondary }]}>
          {choose(
            "扫码或打开邀请后，按本群设置申请或加入。",
            "Scan or open the invitation to join under this group’s approval rules.",
          )}
        </Text>
        <View style={styles.buttons}>
          <Action
            title={choose("分享入群链接", "Share invite link")}
            disabled={!isOpen}
            onPress={() => share("link")}
          />
          <Action
            title={choose("分享二维码", "Share QR code")}
            secondary
            disabled={!isOpen}
            onPress={() => share("qr")}
          />
        </View>
        <Feedback
          readError={readError}
          notice={action.notice}
          busy={loading}
          onRetry={() => void refresh()}
        />
      </ScrollView>
      {invitation ? (
        <GroupShareChooser
          invitation={invitation}
          isOpen={isOpen}
          readError={readError}
          retryRead={() => void refresh()}
          onClose={() => setChooser(undefined)}
          onShared={() => {
            setChooser(undefined);
            action.setNotice(choose("已分享", "Shared"));
            leave();
          }}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { alignItems: "center", paddingHorizontal: 20, paddingTop: 20, gap: 14 },
  card: { maxWidth: "100%", padding: 8, borderRadius: 20, backgroundColor: "#fff" },
  code: { width: 250, maxWidth: "100%", aspectRatio: 1 },
  explanation: { maxWidth: 320, fontSize: 14, lineHeight: 21, textAlign: "center" },
  buttons: { alignSelf: "stretch", gap: 8 },
});
