import { productErrorMessage } from "../../../core/i18n/failureTexts";
import { toldRefusal } from "../../../core/kernel/CoreError";
import { isOutcomeOpen } from "../../../core/kernel/openOutcome";
import type { GroupOperationRequest } from "../../../core/social/groupAdmission";
import { GroupAdmissionDrafts } from "../../../core/social/workflows/GroupAdmissionDrafts";
import {
  GroupManagementDrafts,
  type GroupOperationRecord,
  groupOperationBlocked,
} from "../../../core/social/workflows/GroupManagementDrafts";
import { Listeners } from "../../../lib/subscribable";
import { type GroupWorkflowPort, submitGroupOperation } from "./groupOperationCalls";
import {
  type GroupSettingsBase,
  type GroupSettingsKey,
  groupSettingsRequest,
} from "./groupSettingsSwitch";
import { nativeGroupApplicationSnapshots } from "./NativeGroupApplicationSnapshots";

/**
 * Runs the group operations of one sign-in, one at a time in each group, and keeps what every screen needs
 * to show them. The session decides how an operation ended; the records here follow it.
 */
export class NativeGroupWorkflowStore {
  readonly management = new GroupManagementDrafts();
  readonly admission = new GroupAdmissionDrafts();
  readonly #port: GroupWorkflowPort;
  readonly #generation: number;
  readonly #scopeKey: string | undefined;
  readonly #listeners = new Listeners();
  readonly #locks = new Set<string>();
  /** The switches being saved in each group, in the order in which they were flipped. */
  readonly #settings = new Map<string, Map<GroupSettingsKey, Promise<boolean>>>();
  readonly #failures = new WeakMap<GroupOperationRecord, { readonly cause: unknown }>();
  #revision = 0;
  #isLive = true;
  #attachments = 0;
  #attachmentRevision = 0;

  constructor(port: GroupWorkflowPort) {
    const { generation, scope } = port.snapshot;
    this.#port = port;
    this.#generation = generation;
    this.#scopeKey = scope?.scopeKey;
    this.hydratePendingJoins();
  }

  readonly getSnapshot = (): number => this.#revision;
  readonly subscribe = this.#listeners.subscribe;

  /** Tells the screens that a draft or a record changed. */
  readonly touch = (): void => {
    if (!this.current()) return;
    this.#revision += 1;
    this.#listeners.notify();
  };

  /** Brings back the join requests whose outcome this device has not seen. */
  hydratePendingJoins(): void {
    if (!this.current()) return;
    let isRestored = false;
    for (const { scopeKey, request, groupName } of this.#port.getPendingGroupJoins()) {
      if (scopeKey !== this.#scopeKey) continue;
      const { groupId, message, clientOperationId } = request;
      const draft = this.admission.get(groupId);
      const known = this.#operation(groupId);
      // An invitation's card joins past this store: what it left open takes the place of what is settled here.
      const isTaken = known
        ? groupOperationBlocked(known) ||
          known.request.input.clientOperationId === clientOperationId
        : draft.joinOperationId !== undefined || draft.message !== "";
      if (isTaken) continue;
      const record = this.management.begin({ kind: "join", input: request }, "加入群聊", groupName);
      record.state = "uncertain";
      draft.message ||= message;
      draft.joinOperationId = clientOperationId;
      const { admission } = this;
      if (admission.targetId === undefined && !admission.search && !admission.invitation) {
        admission.targetId = groupId;
        admission.search = groupId;
      }
      isRestored = true;
    }
    if (isRestored) this.touch();
  }

  /** False for good once the sign-in that the store was made for has ended. */
  current(): boolean {
    const { generation, scope } = this.#port.snapshot;
    return (
      this.#isLive &&
      generation === this.#generation &&
      this.#scopeKey !== undefined &&
      scope?.scopeKey === this.#scopeKey
    );
  }

  ready(): boolean {
    return this.current() && this.#port.snapshot.phase === "ready";
  }

  dispose(): void {
    this.#isLive = false;
    this.#listeners.clear();
  }

  /** Holds the store until the returned function is called; without a holder it ends. */
  attach(): () => void {
    this.#attachments += 1;
    this.#attachmentRevision += 1;
    let isAttached = true;
    return () => {
      if (!isAttached) return;
      isAttached = false;
      this.#attachments -= 1;
      this.#attachmentRevision += 1;
      const noted = this.#attachmentRevision;
      // A holder that is drawn anew lets go and takes hold again at once.
      queueMicrotask(() => {
        if (this.#attachments === 0 && this.#attachmentRevision === noted) this.dispose();
      });
    };
  }

  busy(groupId: string): boolean {
    return this.#locks.has(groupId) || this.#settings.has(groupId);
  }

  savingSettings(groupId: string, key?: GroupSettingsKey): boolean {
    const saving = this.#settings.get(groupId);
    return saving !== undefined && (key === undefined || saving.has(key));
  }

  /** Why the last attempt at an operation failed, to be told in the language of the interface. */
  failure(record: GroupOperationRecord): { readonly cause: unknown } | undefined {
    return this.#failures.get(record);
  }

  /**
   * The server has refused it for a reason that people are told: there is nothing to check. One that may have happened
   * is not over when only the look at it was refused.
   */
  isRefused(record: GroupOperationRecord): boolean {
    return record.state === "unconfirmed" && toldRefusal(this.failure(record)?.cause) !== undefined;
  }

  /** True while something of the group is unresolved, so that no other operation may begin. */
  blocked(groupId: string): boolean {
    if (!this.current() || groupId === "") return true;
    const record = this.#operation(groupId);
    const isFollowedJoin =
      record?.request.kind === "join" &&
      record.state !== "confirmed" &&
      this.admission.groups.get(groupId)?.joinOperationId ===
        record.request.input.clientOperationId;
    return (
      isFollowedJoin ||
      groupOperationBlocked(record) ||
      isOutcomeOpen(this.#port.getGroupMutationState(groupId).state) ||
      isOutcomeOpen(this.#port.getGroupExitState(groupId).state)
    );
  }

  /** Gives up a join that did not take effect, so that the user may edit it and ask again. */
  async continueJoin(groupId: string, clientOperationId: string): Promise<boolean> {
    const record = this.#operation(groupId);
    const draft = this.admission.groups.get(groupId);
    const isReleasable =
      this.ready() &&
      !this.#locks.has(groupId) &&
      record?.request.kind === "join" &&
      record.state === "unconfirmed" &&
      record.request.input.clientOperationId === clientOperationId &&
      draft?.joinOperationId === clientOperationId;
    if (!isReleasable) return false;
    const known = this.#port.getGroupMutationState(groupId);
    const isSettled =
      known.state === "unconfirmed" &&
      known.clientOperationId === clientOperationId &&
      !isOutcomeOpen(this.#port.getGroupExitState(groupId).state);
    if (!isSettled) return false;

    return this.#locked(groupId, async () => {
      this.#clearFailure(record);
      this.touch();
      try {
        await this.#port.forgetGroupJoin(groupId, clientOperationId);
      } catch (cause) {
        this.#fail(groupId, record, cause);
        return false;
      }
      if (!this.#isHeld(groupId, record) || draft.joinOperationId !== clientOperationId) {
        return false;
      }
      this.management.get(groupId).operation = undefined;
      draft.joinOperationId = undefined;
      this.touch();
      return true;
    });
  }

  /** Takes over how far the session is with the operation. */
  state(groupId: string, record: GroupOperationRecord): void {
    const known = this.#port.getGroupMutationState(groupId);
    const isKnown =
      known.state !== "idle" && known.clientOperationId === record.request.input.clientOperationId;
    record.state = isKnown ? known.state : "unconfirmed";
  }

  message(failure: unknown): string {
    return productErrorMessage(failure);
  }

  /** True when the operation was confirmed. Refused while a switch of the group is being saved. */
  async run(
    request: GroupOperationRequest,
    label: string,
    targetName?: string | undefined,
  ): Promise<boolean> {
    if (this.savingSettings(request.input.groupId)) return false;
    return this.execute(request, label, targetName);
  }

  /** Switches flipped in a row are sent one after another; the first failure stops the rest. */
  async saveSetting(
    key: GroupSettingsKey,
    value: boolean,
    base: GroupSettingsBase,
    label: string,
  ): Promise<boolean> {
    const { groupId } = base;
    const saving = this.#settings.get(groupId) ?? new Map<GroupSettingsKey, Promise<boolean>>();
    const isFirst = saving.size === 0;
    const isRefused =
      !this.ready() ||
      saving.has(key) ||
      (isFirst && (this.busy(groupId) || this.blocked(groupId)));
    if (isRefused) return false;

    const request = groupSettingsRequest(key, value, base);
    const previous = [...saving.values()].at(-1);
    const save = async () => {
      try {
        return (!previous || (await previous)) && (await this.execute(request, label));
      } finally {
        saving.delete(key);
        if (saving.size === 0) this.#settings.delete(groupId);
        this.touch();
      }
    };
    const link = save();
    saving.set(key, link);
    this.#settings.set(groupId, saving);
    this.touch();
    return link;
  }

  /** True when the operation was confirmed. */
  async execute(
    request: GroupOperationRequest,
    label: string,
    targetName?: string | undefined,
  ): Promise<boolean> {
    const { groupId } = request.input;
    if (!this.ready() || this.#locks.has(groupId) || this.blocked(groupId)) return false;
    this.#releaseConfirmed(groupId);
    const record = this.management.begin(request, label, targetName);
    return this.#locked(groupId, async () => {
      this.touch();
      try {
        await submitGroupOperation(this.#port, record.request);
      } catch (cause) {
        const isAnswered =
          request.kind === "respond-application" && (await this.#looksAnswered(groupId, record));
        if (!isAnswered) this.#fail(groupId, record, cause);
        return isAnswered && record.state === "confirmed";
      }
      if (!this.#isHeld(groupId, record)) return false;
      this.state(groupId, record);
      const isConfirmed = record.state === "confirmed";
      this.touch();
      return isConfirmed;
    });
  }

  /** Asks the session how the group's operation ended. */
  async check(groupId: string): Promise<void> {
    const record = this.#operation(groupId);
    if (!record || !this.ready() || this.#locks.has(groupId)) return;
    await this.#locked(groupId, async () => {
      this.#clearFailure(record);
      this.touch();
      try {
        await this.#observe(groupId, record);
      } catch (cause) {
        if (!this.#isHeld(groupId, record)) return;
        this.#noteFailure(record, cause);
        this.touch();
      }
    });
  }

  /** Another administrator may have been faster. Then that is all there is to say, and the group goes on. */
  async #looksAnswered(groupId: string, record: GroupOperationRecord): Promise<boolean> {
    try {
      await this.#observe(groupId, record);
    } catch {
      // The failure of the answer itself stands.
      return false;
    }
    const { observation } = record;
    return observation !== undefined && observation.admissionOutcome !== "unknown";
  }

  async #observe(groupId: string, record: GroupOperationRecord): Promise<void> {
    const { clientOperationId } = record.request.input;
    const result = await this.#port.reconcileGroupMutation({ groupId, clientOperationId });
    if (!this.#isHeld(groupId, record)) return;
    const { application } = result;
    if (this.management.observe(groupId, result) && application?.groupId === groupId) {
      nativeGroupApplicationSnapshots(this.admission).remember(application);
    }
    this.touch();
  }

  /** Once another operation takes its place, nothing could tell any more that it was confirmed. */
  #releaseConfirmed(groupId: string): void {
    const record = this.#operation(groupId);
    if (record?.state !== "confirmed") return;
    const { clientOperationId: id } = record.request.input;
    const drafts = this.management.get(groupId);
    const admission = this.admission.get(groupId);
    // What was saved is the group's own by now. Its page may have been left before it could see that.
    if (drafts.editor?.submittedOperationId === id) drafts.editor = undefined;
    if (admission.rule?.submittedOperationId === id) admission.rule = undefined;
    this.#release(record);
  }

  /** What was prepared for it may be changed and sent again. */
  #release({ request: { input } }: GroupOperationRecord): void {
    const { groupId, clientOperationId: id } = input;
    const { editor } = this.management.get(groupId);
    const admission = this.admission.get(groupId);
    if (admission.joinOperationId === id) admission.joinOperationId = undefined;
    for (const draft of [editor, admission.rule]) {
      if (draft?.submittedOperationId === id) draft.submittedOperationId = undefined;
    }
    for (const response of admission.responses.values()) {
      if (response.operationId === id) response.operationId = undefined;
    }
  }

  #operation(groupId: string): GroupOperationRecord | undefined {
    return this.management.groups.get(groupId)?.operation;
  }

  /** After a wait: may the record still be written? */
  #isHeld(groupId: string, record: GroupOperationRecord): boolean {
    return this.current() && this.#operation(groupId) === record;
  }

  async #locked<Result>(groupId: string, task: () => Promise<Result>): Promise<Result> {
    this.#locks.add(groupId);
    try {
      return await task();
    } finally {
      this.#locks.delete(groupId);
      this.touch();
    }
  }

  #fail(groupId: string, record: GroupOperationRecord, cause: unknown): void {
    if (!this.#isHeld(groupId, record)) return;
    this.#noteFailure(record, cause);
    this.state(groupId, record);
    if (this.isRefused(record)) this.#release(record);
    this.touch();
  }

  #noteFailure(record: GroupOperationRecord, cause: unknown): void {
    this.#failures.set(record, { cause });
    record.error = this.message(cause);
  }

  #clearFailure(record: GroupOperationRecord): void {
    this.#failures.delete(record);
    record.error = "";
  }
}
