import {
  type ChatOrganization,
  type ChatOrganizationFolder,
  type ChatOrganizationTarget,
  targetKey,
} from "../organizationRecords";
import { organizationTargetKey } from "./chatOrganization";

interface WithRecipient {
  readonly recipient: ChatOrganizationTarget;
}

interface IndexedFolder {
  readonly folder: ChatOrganizationFolder;
  readonly keys: ReadonlySet<string>;
}

interface CheckedTarget {
  readonly kind: ChatOrganizationTarget["kind"];
  readonly id: string;
  readonly key: string;
}

/** Answers what lists ask for every row they draw, over one version of the organization. */
export class ChatOrganizationLookup {
  readonly #labels = new Map<string, string>();
  readonly #folders = new Map<string, IndexedFolder>();
  readonly #checked = new WeakMap<ChatOrganizationTarget, CheckedTarget>();

  constructor({ notes, folders }: ChatOrganization) {
    for (const { target, label } of notes) {
      const key = targetKey(target);
      if (!this.#labels.has(key)) this.#labels.set(key, label);
    }
    for (const folder of folders) {
      if (this.#folders.has(folder.id)) continue;
      this.#folders.set(folder.id, { folder, keys: new Set(folder.targets.map(targetKey)) });
    }
  }

  /** The key of a target. A record that was checked before is not checked again while it is unchanged. */
  checkedTargetKey(target: ChatOrganizationTarget): string {
    const known = this.#checked.get(target);
    if (known && known.kind === target.kind && known.id === target.id) {
      return Object.keys(target).length === 2 ? known.key : organizationTargetKey(target);
    }
    const key = organizationTargetKey(target);
    this.#checked.set(target, { kind: target.kind, id: target.id, key });
    return key;
  }

  noteLabel(target: ChatOrganizationTarget): string | undefined {
    return this.#labels.get(this.checkedTargetKey(target));
  }

  title(target: ChatOrganizationTarget, ownTitle: string, legacyRemark?: string): string {
    return titleFor(this.noteLabel(target), ownTitle, legacyRemark);
  }

  folderContains(folderId: string, target: ChatOrganizationTarget): boolean {
    const key = this.checkedTargetKey(target);
    return this.#folders.get(folderId)?.keys.has(key) ?? false;
  }

  /** Undefined when the folder is not of this version: the caller then has to look itself. */
  folderHasKey(folder: ChatOrganizationFolder, key: string): boolean | undefined {
    return this.folderTargetKeys(folder)?.has(key);
  }

  /** In the order of the targets; undefined when the folder is not of this version. */
  folderTargetKeys(folder: ChatOrganizationFolder): ReadonlySet<string> | undefined {
    const indexed = this.#folders.get(folder.id);
    return indexed?.folder === folder ? indexed.keys : undefined;
  }

  filterFolderItems<Item extends WithRecipient>(
    folderId: string | undefined,
    items: readonly Item[],
  ): Item[] {
    if (folderId === undefined) return [...items];
    const keys = this.#folders.get(folderId)?.keys;
    return keys ? items.filter((item) => keys.has(this.checkedTargetKey(item.recipient))) : [];
  }
}

export function createChatOrganizationLookup(
  organization: ChatOrganization,
): ChatOrganizationLookup {
  return new ChatOrganizationLookup(organization);
}

/** An empty note gives the chat its own title back, whatever the remark says. */
function titleFor(label: string | undefined, ownTitle: string, legacyRemark = ""): string {
  return (label ?? legacyRemark.trim()) || ownTitle;
}

export function organizationNoteLabel(
  organization: ChatOrganization | undefined,
  target: ChatOrganizationTarget,
): string | undefined {
  const key = organizationTargetKey(target);
  return organization?.notes.find((note) => targetKey(note.target) === key)?.label;
}

export function organizationTitle(
  organization: ChatOrganization | undefined,
  target: ChatOrganizationTarget,
  ownTitle: string,
  legacyRemark?: string,
): string {
  return titleFor(organizationNoteLabel(organization, target), ownTitle, legacyRemark);
}

export function organizationFolderContains(
  organization: ChatOrganization,
  folderId: string,
  target: ChatOrganizationTarget,
): boolean {
  const key = organizationTargetKey(target);
  const folder = organization.folders.find(({ id }) => id === folderId);
  return folder?.targets.some((held) => targetKey(held) === key) ?? false;
}

export function filterOrganizationFolderItems<Item extends WithRecipient>(
  organization: ChatOrganization,
  folderId: string | undefined,
  items: readonly Item[],
): Item[] {
  if (folderId === undefined) return [...items];
  const folder = organization.folders.find(({ id }) => id === folderId);
  if (!folder) return [];
  const keys = new Set(folder.targets.map(targetKey));
  return items.filter((item) => keys.has(organizationTargetKey(item.recipient)));
}
