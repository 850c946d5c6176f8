import { useCallback, useEffect } from "react";
import { FlatList, StyleSheet, View } from "react-native";
import type { ApiClient } from "../../../core/api/contract";
import {
  canUseNewFolderName,
  organizationTargetKey,
} from "../../../core/messages/chats/chatOrganization";
import { folderHasChanges } from "../../../core/messages/chats/folderTitles";
import {
  ChatOrganizationFolderSchema,
  type ChatOrganizationTarget,
} from "../../../core/messages/organizationRecords";
import { digest } from "../../../platform/digest";
import { avatarBase64, chooseNativeMedia, disposeSelection } from "../../chat/media/nativeMedia";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Avatar } from "../../ui/Avatar";
import { NativeDraftField } from "../../ui/Field";
import { FormNotice } from "../../ui/feedback/FormNotice";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { s } from "../../ui/theme/styles";
import { FolderEditorRow } from "./FolderEditorRow";
import { folderName } from "./folderName";
import { ConflictChoices, OrganizationStatus } from "./OrganizationStatus";
import { useCurrentTargets } from "./useCurrentTargets";
import { useFolderDraft } from "./useFolderWriting";
import { useTargetTitles } from "./useTargetTitles";

const MAX_NAME = 24;

/** Name, picture and chats of one folder. */
export function ChatFolderEditorScreen({ folderId }: { readonly folderId: string }) {
  const { api, active, back, push } = useProduct();
  const { choose } = useLocale();
  const edited = useFolderDraft(folderId);
  const currentTargets = useCurrentTargets();
  const { store, organization, pending, draft, saved, isConflict, mayEdit, title } = edited;
  const titleOf = useTargetTitles(edited);
  const action = useAction();
  const revision = organization?.revision;

  // A newer version may be the first one there is.
  useEffect(() => {
    if (active) store?.ensureFolder(folderId);
  }, [active, folderId, store, revision]);

  const folder = draft?.folder;
  const atLimit = !saved && edited.atLimit;
  const hasName =
    folder !== undefined && canUseNewFolderName(folder.name, saved ? [] : edited.folders);
  const isChanged = folder !== undefined && folderHasChanges(folder, saved);
  const isValid =
    saved !== undefined && hasName && ChatOrganizationFolderSchema.safeParse(folder).success;
  const canEdit = mayEdit && !action.busy;

  const label = useCallback(
    (target: ChatOrganizationTarget) => title(target, titleOf(target)),
    [title, titleOf],
  );
  const remove = useCallback(
    (target: ChatOrganizationTarget) => void store?.toggleTarget(folderId, target),
    [store, folderId],
  );
  const save = () => {
    if (!draft || !isChanged || !mayEdit) return;
    const change = { type: "save-folder", folder: draft.folder } as const;
    void action.run(async () => {
      await store?.submit(change, draft.baseRevision, digest.randomUuid(), folderId);
    });
  };
  const changeIcon = () =>
    void action.run(async () => {
      const icon = await chooseFolderIcon(api);
      if (icon !== undefined) store?.editFolder(folderId, { icon });
    });
  const discard = () => {
    store?.discardFolderDraft(folderId);
    back();
  };

  return (
    <View style={s.screen}>
      <Header
        title={saved ? "编辑分组" : "创建分组"}
        back={back}
        right={
          saved ? (
            <HeaderButton
              title="保存"
              disabled={!canEdit || !isValid || !isChanged}
              onPress={save}
            />
          ) : null
        }
      />
      <FlatList
        data={currentTargets(folder?.targets ?? [])}
        keyExtractor={organizationTargetKey}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={s.listContent}
        renderItem={({ item, index }) => (
          <FolderEditorRow
            target={item}
            divider={index > 0}
            disabled={!mayEdit}
            label={label}
            onRemove={remove}
          />
        )}
        ListHeaderComponent={
          <>
            <OrganizationStatus />
            <Feedback {...action} inlineNotice={atLimit ? edited.limitNotice : undefined} />
            {isConflict && !pending ? (
              <ConflictChoices
                detail={
                  saved
                    ? choose(
                        "服务器当前名称：{value0}，{value1} 个聊天。继续保留编辑会用你的草稿替换这项分组。",
                        "Server version: “{value0}”, {value1} chats. Keeping your draft will replace that folder.",
                        {
                          value0: folderName(saved, choose),
                          value1: currentTargets(saved.targets).length,
                        },
                      )
                    : choose(
                        "此分组当前不存在。保留编辑并保存会创建这个分组。",
                        "This folder no longer exists. Keeping and saving your draft will create it.",
                      )
                }
                keep={() => store?.resolveFolderConflict(folderId, true)}
                replace={() => store?.resolveFolderConflict(folderId, false)}
              />
            ) : null}
            {draft ? (
              <View style={s.form}>
                <View style={styles.picture}>
                  <Avatar
                    folder
                    folderIcon={draft.folder.icon}
                    name={folderName(draft.folder, choose)}
                    size={80}
                  />
                  <Action
                    title={choose("更换分组图标", "Change folder icon")}
                    secondary
                    disabled={!canEdit}
                    onPress={changeIcon}
                  />
                  {draft.folder.icon ? (
                    <Action
                      title={choose("移除图标", "Remove icon")}
                      secondary
                      disabled={!canEdit}
                      onPress={() => store?.editFolder(folderId, { icon: undefined })}
                    />
                  ) : null}
                </View>
                <NativeDraftField
                  label="分组名称"
                  value={folderName(draft.folder, choose)}
                  maxLength={MAX_NAME}
                  editable={mayEdit && !edited.isAttention}
                  onChangeText={(name) => store?.editFolder(folderId, { name })}
                />
                {!saved && draft.folder.name.trim() !== "" && !hasName ? (
                  <FormNotice
                    inlineNotice={choose("请换一个分组名称。", "Choose a different folder name.")}
                  />
                ) : null}
                <Action
                  title="选择聊天"
                  disabled={!canEdit || atLimit || (!saved && !hasName)}
                  onPress={() => push({ kind: "chat-folder-members", folderId, creating: !saved })}
                />
              </View>
            ) : null}
          </>
        }
        ListFooterComponent={
          draft?.dirty ? (
            <View style={s.form}>
              <Action
                title={choose("放弃此草稿", "Discard Draft")}
                secondary
                disabled={!mayEdit}
                onPress={discard}
              />
            </View>
          ) : null
        }
      />
    </View>
  );
}

/** Lets the person choose a photo and has the server make a folder's picture of it; undefined when they choose none. */
async function chooseFolderIcon(
  api: Pick<ApiClient, "prepareFolderIcon">,
): Promise<string | undefined> {
  const photo = await chooseNativeMedia("image");
  try {
    if (!photo) return undefined;
    const { icon } = await api.prepareFolderIcon({ contentBase64: await avatarBase64(photo) });
    return icon;
  } finally {
    disposeSelection(photo);
  }
}

const styles = StyleSheet.create({ picture: { alignItems: "center", gap: 8 } });
