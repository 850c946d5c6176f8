import type { ApiClient } from "../../../core/api/contract";
import { CoreError } from "../../../core/kernel/CoreError";
import { createChatOrganizationLookup } from "../../../core/messages/chats/ChatOrganizationLookup";
import {
  applyChatOrganizationChange,
  sameChatOrganization,
} from "../../../core/messages/chats/chatOrganization";
import {
  type ChatOrganization,
  type ChatOrganizationChange,
  type ChatOrganizationMutationResult,
  ChatOrganizationMutationSchema,
  type ChatOrganizationTarget,
} from "../../../core/messages/organizationRecords";
import { Listeners } from "../../../lib/subscribable";
import { rememberLabels, withoutGroupLabels } from "./directoryLabels";
import { organizationFailure } from "./organizationDirectory";
import * as drafts from "./organizationDrafts";
import {
  type DirectoryItem,
  EMPTY_ORGANIZATION,
  type OrganizationDirectory,
  type OrganizationPatch,
  type OrganizationState,
  type PendingOrganizationChange,
} from "./organizationState";

/** "unknown": the change may have been applied; only `retryPending` goes on. */
export type OrganizationOutcome = "blocked" | "conflict" | "failed" | "applied" | "unknown";

type OrganizationApi = Pick<ApiClient, "getChatOrganization" | "updateChatOrganization">;

const READ_PAUSE_MS = 5000;

/**
 * The device's copy of the account's folders and private names, for one login. Every change is sent with the
 * revision it was made from, one at a time, so that none is lost and none is applied twice.
 */
export class MobileOrganizationStore {
  readonly #api: OrganizationApi;
  readonly #now: () => number;
  readonly #listeners = new Listeners();
  #state = EMPTY_ORGANIZATION;
  #directory: OrganizationDirectory = { labels: EMPTY_ORGANIZATION.labels };
  #closed = false;
  /** Rises whenever a running read must be ignored. */
  #readEpoch = 0;
  #lastReadAt = Number.NEGATIVE_INFINITY;
  #reading: { readonly done: Promise<void>; readonly abort: AbortController } | undefined;
  #writing: AbortController | undefined;

  constructor(api: OrganizationApi, now: () => number = Date.now) {
    this.#api = api;
    this.#now = now;
  }

  readonly getSnapshot = (): OrganizationState => this.#state;
  readonly getDirectory = (): OrganizationDirectory => this.#directory;
  readonly subscribe = this.#listeners.subscribe;

  setEnabled(enabled: boolean): void {
    if (this.#closed || enabled === this.#state.enabled) return;
    if (enabled) {
      this.#publish({ enabled });
      return;
    }
    const { pending } = this.#state;
    this.#readEpoch += 1;
    this.#reading?.abort.abort();
    this.#reading = undefined;
    this.#writing?.abort();
    this.#publish({ enabled, loading: false, ...(pending && { pending: unconfirmed(pending) }) });
  }

  /**
   * Reads unless it was read a moment ago; by force, always, and what a bad line has kept from being saved is sent
   * again. Never fails: the state tells the outcome.
   */
  refresh(force = false): Promise<void> {
    const { enabled, organization } = this.#state;
    if (this.#closed || !enabled) return Promise.resolve();
    if (!force && this.#reading) return this.#reading.done;
    const isRecent = this.#now() - this.#lastReadAt < READ_PAUSE_MS;
    if (!force && organization && isRecent) return Promise.resolve();
    if (force) void this.#perform();

    this.#reading?.abort.abort();
    this.#readEpoch += 1;
    this.#lastReadAt = this.#now();
    const abort = new AbortController();
    const done = this.#read(this.#readEpoch, abort.signal);
    this.#reading = { done, abort };
    this.#publish({ loading: true, readError: undefined, readFailure: undefined });
    return done;
  }

  rememberTargets(items: readonly DirectoryItem[]): void {
    this.#publish(rememberLabels(this.#state.labels, items));
  }

  invalidateGroupNames(): void {
    this.#publish(withoutGroupLabels(this.#state.labels));
  }

  ensureFolder(folderId: string): void {
    this.#publish(drafts.ensureFolder(this.#state, folderId));
  }

  editFolder(folderId: string, edit: drafts.FolderEdit): void {
    this.#publish(drafts.editFolder(this.#state, folderId, edit));
  }

  discardFolderDraft(folderId: string): void {
    this.#publish(drafts.discardFolder(this.#state, folderId));
  }

  /** Puts a chat into the folder or takes it out; false when it could not. */
  toggleTarget(folderId: string, target: ChatOrganizationTarget): boolean {
    const draft = this.#state.folderDrafts.get(folderId);
    if (!draft || this.#state.pending) return false;
    const targets = drafts.toggledTargets(draft, target);
    if (!targets) return false;
    this.editFolder(folderId, { targets });
    return true;
  }

  resolveFolderConflict(folderId: string, keep: boolean): void {
    this.#publish(drafts.resolveFolder(this.#state, folderId, keep));
  }

  ensureNote(target: ChatOrganizationTarget, legacyRemark?: string): void {
    this.#publish(drafts.ensureNote(this.#state, target, legacyRemark));
  }

  editNote(target: ChatOrganizationTarget, label: string): void {
    this.#publish(drafts.editNote(this.#state, target, label));
  }

  resolveNoteConflict(target: ChatOrganizationTarget, keep: boolean, legacyRemark?: string): void {
    this.#publish(drafts.resolveNote(this.#state, target, keep, legacyRemark));
  }

  async submit(
    change: ChatOrganizationChange,
    expectedRevision: number,
    requestId: string,
    draftKey?: string,
  ): Promise<OrganizationOutcome> {
    const { enabled, organization, pending, writeBusy } = this.#state;
    if (this.#closed || !enabled || !organization || pending || writeBusy) return "blocked";
    if (expectedRevision !== organization.revision) {
      this.#publish({
        mutationError: "其他设备或页面已更新设置，请核对最新版本并保留或重新载入草稿。",
        mutationFailure: undefined,
      });
      return "conflict";
    }
    try {
      // Tried out first: it says which limit or name stands in the way.
      applyChatOrganizationChange(organization, change);
      const input = ChatOrganizationMutationSchema.parse({ requestId, expectedRevision, change });
      this.#publish({
        pending: { input, draftKey, status: "sending" },
        notice: undefined,
        ...drafts.NO_MUTATION_ERROR,
      });
    } catch (cause) {
      this.#publish(refusal(cause));
      return "failed";
    }
    return this.#perform();
  }

  /** A change of one tap. Where another device was faster, it is made once more from what is there by then. */
  async change(
    make: (organization: ChatOrganization) => ChatOrganizationChange,
    newId: () => string,
  ): Promise<OrganizationOutcome> {
    const submit = async () => {
      const { organization } = this.#state;
      if (!organization) return "blocked";
      return this.submit(make(organization), organization.revision, newId());
    };
    const outcome = await submit();
    return outcome === "conflict" ? submit() : outcome;
  }

  /** Sends the unconfirmed change again, as it was: the server applies it once. */
  async retryPending(): Promise<OrganizationOutcome> {
    return this.#state.enabled ? this.#perform() : "blocked";
  }

  dismissNotice(): void {
    this.#publish({ notice: undefined });
  }

  /** The failure has been told; the same one can then be told again. */
  dismissError(): void {
    this.#publish(drafts.NO_MUTATION_ERROR);
  }

  close(): void {
    this.#closed = true;
    this.#readEpoch += 1;
    this.#reading?.abort.abort();
    this.#writing?.abort();
    this.#listeners.clear();
  }

  #publish(patch: OrganizationPatch): void {
    if (this.#closed || !patch) return;
    this.#state = { ...this.#state, ...patch };
    const { organization, lookup, labels } = this.#state;
    const known = this.#directory;
    if (organization !== known.organization || lookup !== known.lookup || labels !== known.labels) {
      this.#directory = { organization, lookup, labels };
    }
    this.#listeners.notify();
  }

  async #read(epoch: number, signal: AbortSignal): Promise<void> {
    const isCurrent = () => !this.#closed && !signal.aborted && epoch === this.#readEpoch;
    try {
      const organization = await this.#api.getChatOrganization(signal);
      // An equal answer changes nothing, so that every title made from the held one stays.
      if (isCurrent() && !sameChatOrganization(this.#state.organization, organization)) {
        this.#accept(organization);
      }
    } catch (cause) {
      if (isCurrent()) {
        this.#publish({ readError: organizationFailure(cause), readFailure: { cause } });
      }
    }
    if (this.#closed || epoch !== this.#readEpoch) return;
    this.#reading = undefined;
    this.#publish({ loading: false });
  }

  /** Takes the organization unless a newer one is held. */
  #accept(organization: ChatOrganization): void {
    const held = this.#state.organization;
    if (held && organization.revision < held.revision) return;
    const lookup = createChatOrganizationLookup(organization);
    const followed = drafts.followedDrafts(this.#state, organization, lookup);
    this.#publish({ organization, lookup, ...followed });
  }

  async #perform(): Promise<OrganizationOutcome> {
    const { pending, writeBusy } = this.#state;
    if (this.#closed || !pending || writeBusy) return "blocked";
    const abort = new AbortController();
    this.#writing = abort;
    this.#publish({
      writeBusy: true,
      pending: { ...pending, status: "sending" },
      ...drafts.NO_MUTATION_ERROR,
    });
    try {
      const receipt = await this.#api.updateChatOrganization(pending.input, abort.signal);
      return this.#settle(pending, abort.signal, () => this.#confirm(pending, receipt));
    } catch (cause) {
      return await this.#settle(pending, abort.signal, () => this.#refuse(pending, cause));
    } finally {
      this.#publish({ writeBusy: false });
    }
  }

  /** An answer to a closed store or an aborted request tells nothing about the change. */
  #settle<Outcome>(
    pending: PendingOrganizationChange,
    { aborted }: AbortSignal,
    finish: () => Outcome,
  ): Outcome | "unknown" {
    if (!this.#closed && !aborted) return finish();
    this.#publish({ pending: unconfirmed(pending) });
    return "unknown";
  }

  #confirm(
    pending: PendingOrganizationChange,
    receipt: ChatOrganizationMutationResult,
  ): OrganizationOutcome {
    this.#accept(receipt.organization);
    this.#publish(drafts.confirmedDraft(this.#state, pending, receipt));
    this.#publish({
      pending: undefined,
      notice: receipt.replayed ? "replayed" : "saved",
      ...drafts.NO_MUTATION_ERROR,
    });
    return "applied";
  }

  async #refuse(pending: PendingOrganizationChange, cause: unknown): Promise<OrganizationOutcome> {
    const refused = refusalOf(cause);
    // Told afterwards: a change that is made once more needs no word.
    if (refused === "conflict") await this.refresh(true);
    const { input, draftKey = "" } = pending;
    const { folderDrafts, noteDrafts } = this.#state;
    const draft = folderDrafts.get(draftKey) ?? noteDrafts.get(draftKey);
    if (refused === "conflict" && draft?.dirty && draft.baseRevision > input.expectedRevision) {
      // Others have changed something else, and the draft goes on from there: so does its saving, once.
      const next = { ...input, expectedRevision: draft.baseRevision };
      this.#publish({ pending: { input: next, status: "sending" }, writeBusy: false });
      return this.#perform();
    }
    this.#publish({
      pending: refused ? undefined : unconfirmed(pending),
      ...refusal(cause),
    });
    return refused ?? "unknown";
  }
}

const unconfirmed = (pending: PendingOrganizationChange): PendingOrganizationChange => ({
  ...pending,
  status: "unknown",
});

const refusal = (cause: unknown) => ({
  mutationError: organizationFailure(cause),
  mutationFailure: { cause },
});

/** What the failure says about the change; undefined when it may still have been applied. */
function refusalOf(error: unknown): "conflict" | "failed" | undefined {
  if (!(error instanceof CoreError)) return undefined;
  const { code, serverCode, status = 0 } = error;
  if (code === CONFLICT || serverCode === CONFLICT) return "conflict";
  const isRefused = REFUSALS.includes(code) || (status >= 400 && status < 500);
  return isRefused ? "failed" : undefined;
}

const CONFLICT = "CHAT_ORGANIZATION_CONFLICT";
const REFUSALS = ["INVALID_CHAT_ORGANIZATION", "CHAT_ORGANIZATION_LIMIT_EXCEEDED"];
