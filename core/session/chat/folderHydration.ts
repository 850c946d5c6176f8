import { CoreError } from "../../kernel/CoreError";
import { MAX_CHAT_FOLDERS } from "../../kernel/limits";
import { organizationTargetKey } from "../../messages/chats/chatOrganization";
import {
  type ChatOrganizationTarget,
  MAX_CHAT_FOLDER_TARGETS,
} from "../../messages/organizationRecords";

const MAX_OPENS = 2;

type Targets = readonly ChatOrganizationTarget[];

export interface FolderHydrationProgress {
  /** Targets whose opening has ended, well or not. */
  readonly completed: number;
  readonly total: number;
  readonly failed: Targets;
}

export interface FolderHydration {
  readonly done: Promise<void>;
  readonly cancel: () => void;
}

type ReadTarget = (target: ChatOrganizationTarget) => Promise<unknown>;
type UpdateProgress = (progress: FolderHydrationProgress) => void;

interface Run {
  readonly targets: Targets;
  readonly read: ReadTarget;
  readonly isCurrent: () => boolean;
  readonly update: UpdateProgress;
  readonly failed: ChatOrganizationTarget[];
  cursor: number;
  completed: number;
  active: number;
  /** Failures at the last report; absent when every step is reported. */
  reportedFailures: number | undefined;
  cancelled: boolean;
  readonly settle: () => void;
}

/** Opens the chats that folders name, two at a time; a new run takes the place of the last one. */
export class OrganizationFolderHydrationScheduler {
  #current: Run | undefined;
  /** Of every run: what a replaced run still opens counts. */
  #active = 0;

  replace(
    targets: Targets,
    read: ReadTarget,
    isCurrent: () => boolean,
    update: UpdateProgress,
  ): FolderHydration {
    const distinct = distinctTargets(targets);
    if (distinct.length > MAX_CHAT_FOLDER_TARGETS) throw tooMany();
    return this.#start(distinct, read, isCurrent, update, "progress");
  }

  /** In mode "status" only the start, the end and new failures are reported. */
  replaceFolders(
    folders: readonly { readonly targets: Targets }[],
    read: ReadTarget,
    isCurrent: () => boolean,
    update: UpdateProgress,
    mode: "progress" | "status" = "progress",
  ): FolderHydration {
    const isTooLong = folders.some(({ targets }) => targets.length > MAX_CHAT_FOLDER_TARGETS);
    if (folders.length > MAX_CHAT_FOLDERS || isTooLong) throw tooMany();
    const distinct = distinctTargets(folders.flatMap(({ targets }) => targets));
    return this.#start(distinct, read, isCurrent, update, mode);
  }

  #start(
    targets: Targets,
    read: ReadTarget,
    isCurrent: () => boolean,
    update: UpdateProgress,
    mode: "progress" | "status",
  ): FolderHydration {
    if (this.#current) this.#cancel(this.#current);
    let settle = () => {};
    const done = new Promise<void>((resolve) => {
      settle = resolve;
    });
    const run: Run = {
      targets,
      read,
      isCurrent,
      update,
      failed: [],
      cursor: 0,
      completed: 0,
      active: 0,
      reportedFailures: mode === "status" ? 0 : undefined,
      cancelled: false,
      settle,
    };
    this.#current = run;
    this.#report(run);
    this.#pump();
    this.#settleWhenDone(run);
    return { done, cancel: () => this.#cancel(run) };
  }

  #pump(): void {
    while (this.#active < MAX_OPENS && this.#current) {
      const run = this.#current;
      if (!run.isCurrent()) {
        this.#cancel(run);
        continue;
      }
      const target = run.targets[run.cursor];
      if (!target) {
        this.#settleWhenDone(run);
        return;
      }
      run.cursor += 1;
      run.active += 1;
      this.#active += 1;
      void this.#open(run, target);
    }
  }

  async #open(run: Run, target: ChatOrganizationTarget): Promise<void> {
    await null;
    try {
      if (this.#isWanted(run)) await run.read(target);
    } catch {
      // The screen offers the failed chats again.
      if (this.#isWanted(run)) run.failed.push(target);
    }
    run.active -= 1;
    this.#active -= 1;
    if (this.#isWanted(run)) {
      run.completed += 1;
      this.#report(run);
    }
    this.#settleWhenDone(run);
    this.#pump();
  }

  #isWanted(run: Run): boolean {
    return run === this.#current && !run.cancelled && run.isCurrent();
  }

  #report(run: Run): void {
    if (!this.#isWanted(run)) return;
    const { completed, failed, reportedFailures } = run;
    const total = run.targets.length;
    if (reportedFailures !== undefined) {
      const isOnTheWay = completed > 0 && completed < total;
      if (isOnTheWay && failed.length === reportedFailures) return;
      run.reportedFailures = failed.length;
    }
    run.update({ completed, total, failed: [...failed] });
  }

  #cancel(run: Run): void {
    run.cancelled = true;
    if (this.#current === run) this.#current = undefined;
    this.#settleWhenDone(run);
  }

  #settleWhenDone(run: Run): void {
    if (run.active > 0 || (!run.cancelled && run.cursor < run.targets.length)) return;
    if (this.#current === run) this.#current = undefined;
    run.settle();
  }
}

/** Opens one folder's chats; resolves when it has ended. */
export function hydrateOrganizationFolder(
  targets: Targets,
  read: ReadTarget,
  isCurrent: () => boolean,
  update: UpdateProgress,
): Promise<void> {
  const scheduler = new OrganizationFolderHydrationScheduler();
  return scheduler.replace(targets, read, isCurrent, update).done;
}

function distinctTargets(targets: Targets): Targets {
  return [...new Map(targets.map((target) => [organizationTargetKey(target), target])).values()];
}

function tooMany(): CoreError {
  return new CoreError("INVALID_CHAT_ORGANIZATION", "分组聊天数量超过限制。");
}
