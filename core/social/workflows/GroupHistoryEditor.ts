import { Subscribable } from "../../../lib/subscribable";
import type { ApiClient } from "../../api/contract";
import {
  type GroupHistoryPolicy,
  GroupHistoryPolicySchema,
  type GroupHistorySettings,
} from "../groupHistoryRecords";

export interface GroupHistoryEditorState {
  readonly busy: boolean;
  /** The last request was a save, and the server has shown its result. */
  readonly saved: boolean;
  readonly settings?: GroupHistorySettings | undefined;
  /** May be invalid while a date is being typed. */
  readonly draft?: GroupHistoryPolicy | undefined;
  /** After a problem the setting must be read again before it can be edited. */
  readonly problem?: "read" | "save" | undefined;
}

type HistorySettingsApi = Pick<ApiClient, "getGroupHistoryPolicy" | "setGroupHistoryPolicy">;

/** Reads and changes what new members of one generation of a group may read. */
export class GroupHistoryEditor {
  readonly #api: HistorySettingsApi;
  readonly #groupId: string;
  readonly #groupCreatedAtMs: number;
  readonly #state = new Subscribable<GroupHistoryEditorState>({ busy: false, saved: false });
  #request: AbortController | undefined;

  constructor(api: HistorySettingsApi, groupId: string, groupCreatedAtMs: number) {
    this.#api = api;
    this.#groupId = groupId;
    this.#groupCreatedAtMs = groupCreatedAtMs;
  }

  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;

  get snapshot(): GroupHistoryEditorState {
    return this.#state.getSnapshot();
  }

  get canSave(): boolean {
    const { busy, problem, settings, draft } = this.snapshot;
    if (busy || problem || !settings || !draft) return false;
    return GroupHistoryPolicySchema.safeParse(draft).success && !samePolicy(draft, settings.policy);
  }

  edit(draft: GroupHistoryPolicy): void {
    const { busy, problem, settings } = this.snapshot;
    if (busy || problem || !settings) return;
    this.#state.publish({ ...this.snapshot, draft, saved: false });
  }

  choose(mode: GroupHistoryPolicy["mode"]): void {
    const { draft, settings } = this.snapshot;
    if (draft?.mode === mode) return;
    const stored = settings?.policy;
    if (mode !== "since") this.edit({ mode });
    else if (stored?.mode === "since") this.edit(stored);
    else this.edit({ mode, date: new Date().toISOString().slice(0, "YYYY-MM-DD".length) });
  }

  /** Drops what was not saved; the setting that is known stays until the answer comes. */
  load(): Promise<void> {
    const { settings } = this.snapshot;
    const known = settings && { settings, draft: settings.policy };
    return this.#run({ busy: true, saved: false, ...known }, undefined);
  }

  async save(): Promise<void> {
    const { settings, draft } = this.snapshot;
    if (!this.canSave || !settings || !draft) return;
    await this.#run(
      { ...this.snapshot, busy: true, saved: false },
      { ...settings, policy: GroupHistoryPolicySchema.parse(draft) },
    );
  }

  /** Gives up the running request. The state stays as it is until the next read. */
  stop(): void {
    this.#request?.abort();
  }

  async #run(
    started: GroupHistoryEditorState,
    change: GroupHistorySettings | undefined,
  ): Promise<void> {
    this.#request?.abort();
    const request = new AbortController();
    this.#request = request;
    const { signal } = request;
    this.#state.publish(started);
    try {
      const written = change && {
        policy: change.policy,
        revision: (await this.#api.setGroupHistoryPolicy(change)).revision,
      };
      if (signal.aborted) return;
      const settings = await this.#api.getGroupHistoryPolicy(this.#groupId, signal);
      if (signal.aborted) return;
      this.#assertAnswer(settings, written);
      this.#state.publish({ busy: false, saved: !!change, settings, draft: settings.policy });
    } catch {
      // The screen only says which of the two failed, and offers to read again.
      if (signal.aborted) return;
      const problem = change ? "save" : "read";
      this.#state.publish({ ...this.snapshot, busy: false, saved: false, problem });
    }
  }

  /** What is read must be this group's setting and, after a save, what was written. */
  #assertAnswer(
    settings: GroupHistorySettings,
    written: Pick<GroupHistorySettings, "policy" | "revision"> | undefined,
  ): void {
    const isAnswer =
      settings.groupId === this.#groupId &&
      settings.groupCreatedAtMs === this.#groupCreatedAtMs &&
      (!written ||
        (settings.revision >= written.revision && samePolicy(settings.policy, written.policy)));
    if (!isAnswer) throw new Error("Another group or another setting");
  }
}

function samePolicy(a: GroupHistoryPolicy, b: GroupHistoryPolicy): boolean {
  return a.mode === "since" ? b.mode === "since" && a.date === b.date : a.mode === b.mode;
}
