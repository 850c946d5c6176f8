import { CoreError } from "../../kernel/CoreError";
import {
  type ChatOrganization,
  type ChatOrganizationChange,
  ChatOrganizationChangeSchema,
  type ChatOrganizationFolder,
  ChatOrganizationSchema,
  type ChatOrganizationTarget,
  ChatOrganizationTargetSchema,
  checkOrganization,
  FolderNameSchema,
  folderNameKey,
  organizationConflict,
  targetKey,
} from "../organizationRecords";

/** Names a chat throughout folders and notes. */
export function organizationTargetKey(target: ChatOrganizationTarget): string {
  return targetKey(checkOrganization(ChatOrganizationTargetSchema, target));
}

/** The organization after a change. A change that fails here is never sent. */
export function applyChatOrganizationChange(
  organization: ChatOrganization,
  change: ChatOrganizationChange,
): ChatOrganization {
  const current = checkOrganization(ChatOrganizationSchema, organization);
  const wanted = checkOrganization(ChatOrganizationChangeSchema, change);
  if (current.revision === Number.MAX_SAFE_INTEGER) {
    throw new CoreError(
      "CHAT_ORGANIZATION_LIMIT_EXCEEDED",
      "个人设置版本已达到上限，请联系服务器管理员。",
    );
  }
  return checkOrganization(ChatOrganizationSchema, {
    ...changed(current, wanted),
    revision: current.revision + 1,
  });
}

function changed(organization: ChatOrganization, change: ChatOrganizationChange): ChatOrganization {
  const { folders, notes } = organization;
  switch (change.type) {
    case "save-folder":
      return { ...organization, folders: put(folders, change.folder, ({ id }) => id) };
    case "delete-folder": {
      const rest = folders.filter(({ id }) => id !== change.folderId);
      if (rest.length === folders.length) {
        throw organizationConflict("此分组已不存在，请重新加载。");
      }
      return { ...organization, folders: rest };
    }
    case "reorder-folders":
      return { ...organization, folders: reordered(folders, change.folderIds) };
    case "set-note": {
      const note = { target: change.target, label: change.label };
      return { ...organization, notes: put(notes, note, ({ target }) => targetKey(target)) };
    }
  }
}

/** The item takes the place of the one with its key, or the last place. */
function put<Item>(items: readonly Item[], item: Item, keyOf: (item: Item) => string): Item[] {
  const key = keyOf(item);
  const position = items.findIndex((other) => keyOf(other) === key);
  return position === -1
    ? [...items, item]
    : items.map((other, index) => (index === position ? item : other));
}

function reordered(
  folders: readonly ChatOrganizationFolder[],
  ids: readonly string[],
): ChatOrganizationFolder[] {
  if (ids.length !== folders.length) {
    throw organizationConflict("分组顺序必须包含全部现有分组，请重新加载。");
  }
  const byId = new Map(folders.map((folder) => [folder.id, folder]));
  return ids.map((id) => {
    const folder = byId.get(id);
    if (!folder) throw organizationConflict("分组顺序包含不存在的分组，请重新加载。");
    return folder;
  });
}

/** Whether both hold the same content in the same order. */
export function sameChatOrganization(
  previous: ChatOrganization | undefined,
  next: ChatOrganization,
): boolean {
  return (
    previous !== undefined &&
    previous.revision === next.revision &&
    sameItems(previous.folders, next.folders, sameFolder) &&
    sameItems(
      previous.notes,
      next.notes,
      (a, b) => a.label === b.label && sameTarget(a.target, b.target),
    )
  );
}

function sameFolder(a: ChatOrganizationFolder, b: ChatOrganizationFolder): boolean {
  return (
    a.id === b.id &&
    a.name === b.name &&
    a.icon === b.icon &&
    sameItems(a.targets, b.targets, sameTarget)
  );
}

function sameTarget(a: ChatOrganizationTarget, b: ChatOrganizationTarget): boolean {
  return a.kind === b.kind && a.id === b.id;
}

function sameItems<Item>(
  a: readonly Item[],
  b: readonly Item[],
  same: (a: Item, b: Item) => boolean,
): boolean {
  return (
    a.length === b.length &&
    a.every((item, index) => {
      const other = b[index];
      return other !== undefined && same(item, other);
    })
  );
}

/** Whether a new folder may have this name beside the existing ones. */
export function canUseNewFolderName(
  candidate: string,
  folders: readonly ChatOrganizationFolder[],
): boolean {
  const name = FolderNameSchema.safeParse(candidate);
  if (!name.success) return false;
  const key = folderNameKey(name.data);
  return folders.every((folder) => folderNameKey(folder.name) !== key);
}
