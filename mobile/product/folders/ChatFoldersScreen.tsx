import { useEffect, useRef } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { ATTENTION_FOLDER_ID } from "../../../core/messages/chats/chatListFilter";
import type { ChatOrganizationFolder } from "../../../core/messages/organizationRecords";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { usePrompt } from "../../ui/feedback/prompt";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { folderName } from "./folderName";
import { OrganizationStatus } from "./OrganizationStatus";
import { useCurrentTargets } from "./useCurrentTargets";
import { useCreateChatFolder, useFolders } from "./useFolderWriting";

/** The folders of the account, in the order that the person gives them. */
export function ChatFoldersScreen() {
  const { active, ready, back, push } = useProduct();
  const { t, choose } = useLocale();
  const { store, organization, folders, folderDrafts, atLimit, limitNotice, mayWrite } =
    useFolders();
  const { canCreate, create } = useCreateChatFolder();
  const action = useAction();
  const prompt = usePrompt();
  const withdrawPrompt = useRef<() => void>(undefined);
  const revision = organization?.revision ?? 0;

  useEffect(() => {
    if (active && ready) void store?.refresh();
  }, [active, ready, store]);
  // A question about an older version is not asked any more.
  useEffect(() => () => withdrawPrompt.current?.(), [store, revision]);

  const open = (folderId: string) => push({ kind: "chat-folder-edit", folderId });
  const move = (moved: string, step: 1 | -1) =>
    void store?.change((current) => {
      const folderIds = current.folders.map(({ id }) => id);
      const from = folderIds.indexOf(moved);
      folderIds.splice(from, 1);
      folderIds.splice(Math.max(0, from + step), 0, moved);
      return { type: "reorder-folders", folderIds };
    }, digest.randomUuid);
  const confirmDelete = (folder: ChatOrganizationFolder) => {
    const remove = async () => {
      const change = { type: "delete-folder", folderId: folder.id } as const;
      await store?.submit(change, revision, digest.randomUuid());
    };
    withdrawPrompt.current = prompt(
      t("删除分组"),
      choose(
        "删除「{value0}」？聊天和消息会保留。",
        "Delete “{value0}”? Chats and messages will remain.",
        {
          value0: folderName(folder, choose),
        },
      ),
      [
        { text: t("取消"), style: "cancel" },
        { text: t("删除分组"), style: "destructive", onPress: () => void action.run(remove) },
      ],
    );
  };

  const unsaved = [...folderDrafts.values()].filter(
    ({ dirty, folder }) => dirty && !folders.some(({ id }) => id === folder.id),
  );
  return (
    <View style={s.screen}>
      <Header
        title="聊天分组"
        back={back}
        right={<HeaderButton title="新建" disabled={!canCreate} onPress={create} />}
      />
      <ScrollView contentContainerStyle={s.listContent}>
        <OrganizationStatus />
        <Feedback {...action} inlineNotice={atLimit ? limitNotice : undefined} />
        {folders.length > 0 ? (
          <Section>
            {folders.map((folder, position) => (
              <FolderEntry
                key={folder.id}
                folder={folder}
                canMoveUp={mayWrite && position > 0}
                canMoveDown={mayWrite && position < folders.length - 1}
                canDelete={mayWrite && folder.id !== ATTENTION_FOLDER_ID}
                onPress={() => open(folder.id)}
                onMove={(step) => move(folder.id, step)}
                onDelete={() => confirmDelete(folder)}
              />
            ))}
          </Section>
        ) : null}
        {organization && folders.length === 0 ? (
          <Empty
            icon="folder"
            title={choose("还没有聊天分组", "No Chat Folders")}
            detail={choose(
              "创建一个分组，整理好友和群聊。",
              "Create a folder to organize friends and groups.",
            )}
          />
        ) : null}
        {unsaved.length > 0 ? (
          <Section title={choose("保留的草稿", "Saved Drafts")}>
            {unsaved.map(({ folder }) => (
              <Row
                key={folder.id}
                title={folder.name || choose("未命名分组", "Untitled Folder")}
                literalTitle
                subtitle={choose("尚未保存到服务器", "Not saved to the server")}
                onPress={() => open(folder.id)}
              />
            ))}
          </Section>
        ) : null}
      </ScrollView>
    </View>
  );
}

interface FolderEntryProps {
  readonly folder: ChatOrganizationFolder;
  readonly canMoveUp: boolean;
  readonly canMoveDown: boolean;
  readonly canDelete: boolean;
  readonly onPress: () => void;
  readonly onMove: (step: 1 | -1) => void;
  readonly onDelete: () => void;
}

function FolderEntry({
  folder,
  canMoveUp,
  canMoveDown,
  canDelete,
  onPress,
  onMove,
  onDelete,
}: FolderEntryProps) {
  const theme = useTheme();
  const { choose, rowDirection } = useLocale();
  const currentTargets = useCurrentTargets();
  const { icon } = folder;
  const count = currentTargets(folder.targets).length;
  const name = folderName(folder, choose);
  return (
    <View>
      <Row
        title={name}
        literalTitle
        subtitle={choose("{value0} 个聊天", "{value0} chats", { value0: count })}
        leading={<Avatar folder folderIcon={icon} name={name} size={44} />}
        onPress={onPress}
      />
      <View style={[styles.controls, { flexDirection: rowDirection }]}>
        <HeaderButton title="上移" disabled={!canMoveUp} onPress={() => onMove(-1)} />
        <HeaderButton title="下移" disabled={!canMoveDown} onPress={() => onMove(1)} />
        <View style={s.grow} />
        <HeaderButton
          title="删除分组"
          color={theme.danger}
          disabled={!canDelete}
          onPress={onDelete}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  controls: { flexWrap: "wrap", paddingHorizontal: 12, paddingBottom: 6, gap: 8 },
});
