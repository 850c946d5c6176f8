import { MAX_CHAT_FOLDERS } from "../../../core/kernel/limits";
import { ATTENTION_FOLDER_ID } from "../../../core/messages/chats/chatListFilter";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { useChatOrganization } from "./OrganizationProvider";

/** The folders, and whether one more can be made. */
export function useFolders() {
  const organizationState = useChatOrganization();
  const { instance } = useProduct();
  const { choose } = useLocale();
  const { organization, available, enabled, pending, writeBusy } = organizationState;
  const folders = organization?.folders ?? NO_FOLDERS;
  const limit = instance.capabilities?.maxChatFolders ?? MAX_CHAT_FOLDERS;
  return {
    ...organizationState,
    folders,
    atLimit: folders.length >= limit,
    limitNotice: choose("聊天分组已达上限。", "The chat folder limit has been reached."),
    /** Nothing else is being changed. */
    mayWrite: available && enabled && organization !== undefined && !pending && !writeBusy,
  };
}
const NO_FOLDERS: readonly never[] = [];

/** One folder with its draft. */
export function useFolderDraft(folderId: string) {
  const state = useFolders();
  const { organization, folderDrafts, folders, mayWrite } = state;
  const draft = folderDrafts.get(folderId);
  const isConflict =
    draft !== undefined &&
    organization !== undefined &&
    draft.baseRevision !== organization.revision;
  return {
    ...state,
    draft,
    saved: folders.find(({ id }) => id === folderId),
    isConflict,
    mayEdit: mayWrite && draft !== undefined && !isConflict,
    isAttention: folderId === ATTENTION_FOLDER_ID,
  };
}

/** Starts a new folder, or goes on with one that was begun and not saved. */
export function useCreateChatFolder() {
  const { push } = useProduct();
  const { folders, folderDrafts, atLimit, mayWrite } = useFolders();
  const canCreate = mayWrite && !atLimit;
  const create = () => {
    if (!canCreate) return;
    const begun = [...folderDrafts.keys()].find((key) => !folders.some(({ id }) => id === key));
    push({ kind: "chat-folder-edit", folderId: begun ?? digest.randomUuid() });
  };
  return { canCreate, atLimit, create };
}
