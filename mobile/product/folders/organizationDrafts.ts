import type { ChatOrganizationLookup } from "../../../core/messages/chats/ChatOrganizationLookup";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import {
  type ChatOrganization,
  type ChatOrganizationFolder,
  ChatOrganizationFolderSchema,
  type ChatOrganizationMutationResult,
  type ChatOrganizationTarget,
  MAX_CHAT_FOLDER_TARGETS,
} from "../../../core/messages/organizationRecords";
import type {
  FolderDraft,
  NoteDraft,
  OrganizationPatch,
  OrganizationState,
  PendingOrganizationChange,
} from "./organizationState";

/** What a person has begun to change, and what becomes of it. Nothing moves while a change is being sent. */

export function ensureFolder(state: OrganizationState, folderId: string): OrganizationPatch {
  const { organization, folderDrafts } = state;
  if (!organization || folderDrafts.has(folderId)) return undefined;
  return putFolder(state, cleanFolder(organization, folderId));
}

/** The folder as the server has it; one that it does not know begins empty. */
function cleanFolder({ folders, revision }: ChatOrganization, folderId: string): FolderDraft {
  const saved = folders.find(({ id }) => id === folderId);
  const base: ChatOrganizationFolder = saved ?? { id: folderId, name: "", targets: [] };
  return {
    folder: { ...base, targets: [...base.targets] },
    baseRevision: revision,
    dirty: false,
  };
}

export type FolderEdit = {
  readonly [Field in "name" | "targets" | "icon"]?: ChatOrganizationFolder[Field] | undefined;
};

export function editFolder(
  state: OrganizationState,
  folderId: string,
  edit: FolderEdit,
): OrganizationPatch {
  const draft = state.folderDrafts.get(folderId);
  if (!draft || state.pending) return undefined;
  const folder = { ...draft.folder, ...edit } as ChatOrganizationFolder;
  return { ...putFolder(state, { ...draft, folder, dirty: true }), notice: undefined };
}

/** The folder's chats with one more or one less; undefined when no more fit. */
export function toggledTargets(
  { folder }: FolderDraft,
  target: ChatOrganizationTarget,
): ChatOrganizationTarget[] | undefined {
  const key = organizationTargetKey(target);
  const others = folder.targets.filter((held) => organizationTargetKey(held) !== key);
  if (others.length < folder.targets.length) return others;
  return others.length < MAX_CHAT_FOLDER_TARGETS ? [...others, { ...target }] : undefined;
}

export function discardFolder(state: OrganizationState, folderId: string): OrganizationPatch {
  if (state.pending || !state.folderDrafts.has(folderId)) return undefined;
  return { folderDrafts: without(state.folderDrafts, folderId) };
}

/** Keeps the draft on top of the newest version, or begins again from that version. */
export function resolveFolder(
  state: OrganizationState,
  folderId: string,
  keep: boolean,
): OrganizationPatch {
  const { organization, pending } = state;
  const draft = state.folderDrafts.get(folderId);
  if (!organization || !draft || pending) return undefined;
  const folderDrafts = without(state.folderDrafts, folderId);
  const patch = keep
    ? putFolder(state, { ...draft, baseRevision: organization.revision })
    : ensureFolder({ ...state, folderDrafts }, folderId);
  return { ...patch, ...NO_MUTATION_ERROR };
}

export function ensureNote(
  state: OrganizationState,
  target: ChatOrganizationTarget,
  legacyRemark?: string,
): OrganizationPatch {
  const { organization, lookup, labels, noteDrafts } = state;
  const key = organizationTargetKey(target);
  if (!organization || noteDrafts.has(key)) return undefined;
  const remark = legacyRemark ?? labels.get(key)?.legacyRemark ?? "";
  return putNote(state, {
    target: { ...target },
    label: lookup?.noteLabel(target) ?? remark.trim(),
    baseRevision: organization.revision,
    dirty: false,
  });
}

export function editNote(
  state: OrganizationState,
  target: ChatOrganizationTarget,
  label: string,
): OrganizationPatch {
  const draft = state.noteDrafts.get(organizationTargetKey(target));
  if (!draft || state.pending) return undefined;
  return { ...putNote(state, { ...draft, label, dirty: true }), notice: undefined };
}

export function resolveNote(
  state: OrganizationState,
  target: ChatOrganizationTarget,
  keep: boolean,
  legacyRemark?: string,
): OrganizationPatch {
  const { organization, pending } = state;
  const key = organizationTargetKey(target);
  const draft = state.noteDrafts.get(key);
  if (!organization || !draft || pending) return undefined;
  const noteDrafts = without(state.noteDrafts, key);
  const patch = keep
    ? putNote(state, { ...draft, baseRevision: organization.revision })
    : ensureNote({ ...state, noteDrafts }, target, legacyRemark);
  return { ...patch, ...NO_MUTATION_ERROR };
}

/**
 * Drafts that nobody has edited show the new version of the organization. The others go on from it, unless it has
 * changed the very thing that they are about: then the person decides.
 */
export function followedDrafts(
  { organization: held, lookup: heldLookup, folderDrafts, noteDrafts }: OrganizationState,
  organization: ChatOrganization,
  lookup: ChatOrganizationLookup,
) {
  const { revision: baseRevision } = organization;
  const savedFolder = (id: string, from = held) =>
    JSON.stringify(from?.folders.find((folder) => folder.id === id));
  const moved = <Draft extends NoteDraft | FolderDraft>(draft: Draft, isSame: boolean): Draft =>
    isSame && draft.baseRevision === held?.revision ? { ...draft, baseRevision } : draft;
  return {
    folderDrafts: replaced(folderDrafts, (draft) => {
      const { id } = draft.folder;
      if (!draft.dirty) return cleanFolder(organization, id);
      return moved(draft, savedFolder(id) === savedFolder(id, organization));
    }),
    noteDrafts: replaced(noteDrafts, (draft) => {
      const label = lookup.noteLabel(draft.target);
      if (!draft.dirty) return { ...draft, label: label ?? draft.label, baseRevision };
      return moved(draft, label === heldLookup?.noteLabel(draft.target));
    }),
  };
}

function replaced<Draft>(drafts: ReadonlyMap<string, Draft>, next: (draft: Draft) => Draft) {
  return new Map([...drafts].map(([key, draft]) => [key, next(draft)]));
}

/**
 * The draft of a change that the server has applied. Where others were applied after it, the draft stays as
 * it was sent, and the person decides.
 */
export function confirmedDraft(
  state: OrganizationState,
  { input: { change } }: PendingOrganizationChange,
  { organization, appliedRevision }: ChatOrganizationMutationResult,
): OrganizationPatch {
  const held = state.organization ?? organization;
  const isStale = held.revision > appliedRevision;
  const draft = { baseRevision: appliedRevision, dirty: isStale };
  switch (change.type) {
    case "save-folder": {
      const saved = organization.folders.find(({ id }) => id === change.folder.id);
      const folder = isStale ? change.folder : (saved ?? change.folder);
      return putFolder(state, { ...draft, folder: ChatOrganizationFolderSchema.parse(folder) });
    }
    case "delete-folder":
      return held.folders.some(({ id }) => id === change.folderId)
        ? undefined
        : { folderDrafts: without(state.folderDrafts, change.folderId) };
    case "set-note": {
      const { target } = change;
      const saved = isStale ? undefined : state.lookup?.noteLabel(target);
      return putNote(state, { ...draft, target, label: saved ?? change.label });
    }
    case "reorder-folders":
      return undefined;
  }
}

export const NO_MUTATION_ERROR = { mutationError: undefined, mutationFailure: undefined };

function putFolder({ folderDrafts }: OrganizationState, draft: FolderDraft) {
  return { folderDrafts: new Map(folderDrafts).set(draft.folder.id, draft) };
}

function putNote({ noteDrafts }: OrganizationState, draft: NoteDraft) {
  return { noteDrafts: new Map(noteDrafts).set(organizationTargetKey(draft.target), draft) };
}

function without<Value>(drafts: ReadonlyMap<string, Value>, key: string) {
  const rest = new Map(drafts);
  rest.delete(key);
  return rest;
}
