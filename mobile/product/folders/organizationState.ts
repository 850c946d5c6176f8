import type { ChatOrganizationLookup } from "../../../core/messages/chats/ChatOrganizationLookup";
import type {
  ChatOrganization,
  ChatOrganizationFolder,
  ChatOrganizationMutation,
  ChatOrganizationTarget,
} from "../../../core/messages/organizationRecords";

/** One entry of a list: a friend, a group, a member of a folder. */
export interface DirectoryItem {
  readonly target: ChatOrganizationTarget;
  readonly originalTitle: string;
  /** The remark that the messaging service keeps; a private name takes its place. */
  readonly legacyRemark?: string | undefined;
}

export interface DirectoryLabel extends Omit<DirectoryItem, "target"> {
  readonly kind: ChatOrganizationTarget["kind"];
}

interface Draft {
  /** The revision of the organization that the draft was made from; another one means a conflict. */
  readonly baseRevision: number;
  readonly dirty: boolean;
}

export interface FolderDraft extends Draft {
  readonly folder: ChatOrganizationFolder;
}

export interface NoteDraft extends Draft {
  readonly target: ChatOrganizationTarget;
  readonly label: string;
}

export interface PendingOrganizationChange {
  readonly input: ChatOrganizationMutation;
  /** The folder id or target key of the draft that the change was made from. */
  readonly draftKey?: string | undefined;
  /** "unknown": nobody can tell whether the server has applied it. */
  readonly status: "sending" | "unknown";
}

/** All that titles depend on; the same record while none of it changes. */
export interface OrganizationDirectory {
  readonly organization?: ChatOrganization | undefined;
  readonly lookup?: ChatOrganizationLookup | undefined;
  readonly labels: ReadonlyMap<string, DirectoryLabel>;
}

interface Failure {
  readonly cause: unknown;
}

export interface OrganizationState extends OrganizationDirectory {
  readonly loading: boolean;
  readonly enabled: boolean;
  readonly writeBusy: boolean;
  readonly folderDrafts: ReadonlyMap<string, FolderDraft>;
  readonly noteDrafts: ReadonlyMap<string, NoteDraft>;
  readonly pending?: PendingOrganizationChange | undefined;
  /** "replayed": an earlier request turned out to have been applied. */
  readonly notice?: "saved" | "replayed" | undefined;
  readonly readError?: string | undefined;
  readonly readFailure?: Failure | undefined;
  readonly mutationError?: string | undefined;
  /** Absent when the store itself has found the conflict. */
  readonly mutationFailure?: Failure | undefined;
}

/** A change of the state; undefined when there is nothing to change. */
export type OrganizationPatch = Partial<OrganizationState> | undefined;

export const EMPTY_ORGANIZATION: OrganizationState = {
  loading: false,
  enabled: false,
  writeBusy: false,
  labels: new Map(),
  folderDrafts: new Map(),
  noteDrafts: new Map(),
};
