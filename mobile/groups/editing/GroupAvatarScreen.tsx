import { ScrollView, StyleSheet, Text, View } from "react-native";
import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual, renderLocalizedText } from "../../../core/i18n/localizedText";
import { canManageGroup, canReadGroupMedia } from "../../../core/social/groupPermissions";
import type { GroupAvatarWorkflow } from "../../../core/social/workflows/GroupAvatarWorkflow";
import type {
  GroupAvatarEditorState,
  GroupAvatarImage,
} from "../../../core/social/workflows/groupAvatarState";
import { chooseNativeMedia, disposeSelection, selectionBytes } from "../../chat/media/nativeMedia";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Avatar } from "../../ui/Avatar";
import type { FeedbackProps } from "../../ui/feedback/feedback";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useAction } from "../../ui/page/useAction";
import { useStore } from "../../ui/page/useStore";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";
import {
  useAvatarPreview,
  useGroupAvatarState,
  useGroupAvatarWorkflow,
  useIsChangeShown,
} from "./useGroupAvatar";

const ACCEPTED: readonly string[] = ["image/png", "image/jpeg", "image/webp"];

/** Sets, replaces or removes the group's photo. */
export function GroupAvatarScreen({ groupId }: { readonly groupId: string }) {
  const { session, active, ready, back } = useProduct();
  const { choose, language } = useLocale();
  const theme = useTheme();
  const action = useAction(groupId);
  const { details, readError } = useNativeGroupWorkflow(groupId);
  const workflow = useGroupAvatarWorkflow(groupId, details);
  const state = useGroupAvatarState(workflow);
  const { phase, clientOperationId, removal } = state;
  const mayRead = active && details !== undefined && canReadGroupMedia(details);
  const isChangeShown = useIsChangeShown(groupId, state, mayRead);
  const preview = useAvatarPreview(workflow, state.selectionId, isChangeShown);

  const isOpen = active && ready && session.supportsGroupAvatar;
  const canEdit = isOpen && details !== undefined && canManageGroup(details);
  const hasOperation = clientOperationId !== undefined;
  const busy = action.busy || state.busy;
  const canChoose =
    canEdit && !busy && workflow !== undefined && (!hasOperation || phase === "confirmed");

  const choosePhoto = () =>
    void action.run(async () => {
      const photo = await chooseNativeMedia("image");
      if (!photo) return;
      try {
        const { contentType } = photo;
        if (!workflow || !ACCEPTED.includes(contentType)) return;
        const bytes = await selectionBytes(photo);
        if (workflow.editorSnapshot.clientOperationId !== undefined) await workflow.discard();
        await workflow.select({
          bytes,
          contentType: contentType as GroupAvatarImage["contentType"],
        });
      } finally {
        disposeSelection(photo);
      }
    });
  const remove = () =>
    void action.run(async () => {
      if (workflow?.editorSnapshot.clientOperationId !== undefined) await workflow.discard();
      await workflow?.select(null);
    });

  const notice = noticeOf(state);
  const isRemovalShown = removal === true && !isChangeShown;
  return (
    <View style={s.screen}>
      <Header title={choose("群头像", "Group Photo")} literalTitle {...(!busy && { back })} />
      <ScrollView contentContainerStyle={[s.listContent, styles.column]}>
        {preview && !removal ? (
          <NativeImage source={preview} fit="cover" onWhite style={styles.photo} />
        ) : (
          <Avatar
            name={details?.name ?? ""}
            groupId={groupId}
            size={120}
            enabled={!isRemovalShown}
            readEnabled={mayRead && !isRemovalShown}
          />
        )}
        <UnbrokenText
          role="heading"
          aria-level={2}
          style={[s.profileName, styles.name, { color: theme.text }]}
        >
          {details?.name}
        </UnbrokenText>
        <Text style={[styles.note, { color: theme.secondary }]}>
          {choose(
            "仅群主和管理员可修改。支持PNG、JPEG、静态WebP，最大20 MiB。",
            "Only the owner and admins can edit. PNG, JPEG or static WebP, up to 20 MiB.",
          )}
        </Text>
        <View style={styles.actions}>
          <Action
            title={choose("选择图片", "Choose Image")}
            secondary={phase === "selected"}
            disabled={!canChoose}
            onPress={choosePhoto}
          />
          {details?.avatar ? (
            <Action title="移除头像" secondary danger disabled={!canChoose} onPress={remove} />
          ) : null}
          {workflow && phase !== "idle" && phase !== "confirmed" ? (
            <Action
              title={saveTitle(choose, state)}
              disabled={busy || !(hasOperation ? isOpen : canEdit)}
              working={state.busy}
              onPress={() => void workflow.save()}
            />
          ) : null}
          {workflow && (phase === "selected" || phase === "failed") ? (
            <Action
              title={
                hasOperation
                  ? choose("重新编辑", "Start a New Edit")
                  : choose("放弃选择", "Discard Selection")
              }
              secondary
              disabled={!active || !ready || busy}
              onPress={() => void action.run(() => workflow.discard())}
            />
          ) : null}
        </View>
        <AvatarFeedback
          upload={phase === "uploading" ? workflow : undefined}
          busy={busy}
          error={action.error || (state.error && errorText(state.error, language))}
          readError={readError}
          inlineNotice={notice && renderLocalizedText(notice, language)}
        />
      </ScrollView>
    </View>
  );
}

type Choose = ReturnType<typeof useLocale>["choose"];

function saveTitle(choose: Choose, { clientOperationId, phase }: GroupAvatarEditorState): string {
  if (clientOperationId !== undefined) return choose("检查原操作", "Check Original Update");
  return phase === "failed"
    ? choose("检查并继续", "Check and Continue")
    : choose("保存头像", "Save Photo");
}

function noticeOf({
  phase,
  removal,
  clientOperationId,
}: GroupAvatarEditorState): LocalizedText | undefined {
  switch (phase) {
    case "saving":
      return bilingual("正在更新群头像…", "Updating group photo…");
    case "confirmed":
      return bilingual("群头像已更新。", "Group photo updated.");
    case "uncertain":
      return bilingual(
        "结果尚未确认。检查只读取原操作，不会重复上传或提交。",
        "The result is unknown. Checking reads the original operation without uploading or submitting again.",
      );
    case "failed":
      return clientOperationId === undefined
        ? undefined
        : bilingual(
            "原操作尚未核对成功，可以继续检查结果。重新修改需要管理权限。",
            "The original update is not confirmed yet. You can check again. Editing requires permission.",
          );
    case "selected":
      return removal
        ? bilingual("保存后将移除群头像。", "Saving will remove the group photo.")
        : bilingual(
            "图片已选好，保存后对群成员可见。",
            "Image selected. Save to share it with group members.",
          );
    default:
      return undefined;
  }
}

export interface AvatarFeedbackProps extends FeedbackProps {
  /** The change while it uploads. */
  readonly upload: GroupAvatarWorkflow | undefined;
}

/** Follows the upload by whole percents. */
export function AvatarFeedback({ upload, inlineNotice, ...feedback }: AvatarFeedbackProps) {
  const { choose } = useLocale();
  const percent = useStore(upload, () => Math.round((upload?.snapshot.progress ?? 0) * 100));
  return (
    <Feedback
      {...feedback}
      inlineNotice={
        upload
          ? choose("正在上传并处理图片 {value0}%", "Uploading and processing image {value0}%", {
              value0: percent,
            })
          : inlineNotice
      }
    />
  );
}

const styles = StyleSheet.create({
  column: { alignItems: "center", paddingHorizontal: 20, paddingTop: 24, gap: 12 },
  photo: { width: 120, height: 120, borderRadius: 60 },
  name: { fontSize: 22, lineHeight: 30 },
  note: { maxWidth: 320, fontSize: 13, lineHeight: 19, textAlign: "center" },
  actions: { alignSelf: "stretch", marginTop: 8, gap: 8 },
});
