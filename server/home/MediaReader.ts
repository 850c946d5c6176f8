import { type ChildProcess, fork } from "node:child_process";
import { createRequire } from "node:module";
import { resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { FairQueue } from "../FairQueue";
import type { Rendition } from "./webp";

/** What can be made of a file, and what is found out about it. */
export interface MediaTasks {
  /** Makes "full" and "thumbnail". */
  image: { full: Rendition; thumbnail: Rendition };
  /** Makes "preview", as `film` does. */
  gif: { width: number; height: number; frameCount: number; preview: Rendition };
  /** Also takes out of the original where it was made. */
  film: { durationMs: number; width: number; height: number; preview: Rendition };
  /** How loud it is, in equal steps; 1 is the loudest possible. */
  voice: { durationMs: number; levels: number[] };
  /** Makes "square". */
  profilePhoto: object;
  folderIcon: object;
  /** Makes "playback": the whole as an MP4 that every device plays. */
  filmCopy: object;
  voiceCopy: object;
}

export type MediaTask = keyof MediaTasks;

export interface MediaFile {
  /** It lies there under the name "original". What is made of it comes beside it. */
  folder: string;
  contentType?: string;
}

export interface MediaJob extends MediaFile {
  task: MediaTask;
}

export interface MediaAnswer {
  facts?: object;
  failure?: string;
  code?: string | undefined;
  /** The process has grown so large that the next file might find no room. */
  isSpent: boolean;
}

/** The file is not what it says, can't be read, or takes too much to read. */
export class UnreadableMedia extends Error {}

/** A full disk, and decoders that this machine lacks: the file may come again. */
const NOT_THE_FILE = ["ENOSPC", "ENOTSUP"];
/** Several times what the largest files take that people send. */
const LIMIT_MS = 30_000;
const COPY_LIMIT_MS = 600_000;
/** So that nobody's file holds the only process. */
const PROCESSES = 2;
const IDLE_MS = 60_000;
const PROGRAM = resolve(__dirname, "mediaProcess.ts");

/**
 * Opens pictures, films and sound in other processes. A file that breaks its process, fills its memory or takes
 * too long fails alone: the next one gets a new process. None of this keeps the server running.
 */
export class MediaReader {
  readonly #queue = new FairQueue({ width: PROCESSES, each: 1 });
  readonly #idle = new Map<ChildProcess, NodeJS.Timeout>();

  /** `who`: the account that has the work done. */
  open<Task extends MediaTask>(
    task: Task,
    file: MediaFile,
    who: string,
    limitMs = task.endsWith("Copy") ? COPY_LIMIT_MS : LIMIT_MS,
  ): Promise<MediaTasks[Task]> {
    return this.#queue.run(who, async () => {
      const child = this.#takeIdle() ?? (await start());
      const answer = await answerTo(child, { task, ...file }, limitMs).catch(async (error) => {
        end(child);
        // Whoever broke it waits for the next one, and nobody else.
        this.#rest(await start());
        throw new UnreadableMedia(String(error));
      });
      const { facts, failure, code, isSpent } = answer;
      if (isSpent) end(child);
      else this.#rest(child);
      if (code && NOT_THE_FILE.includes(code)) throw Object.assign(new Error(failure), { code });
      if (failure !== undefined) throw new UnreadableMedia(failure);
      return facts as MediaTasks[Task];
    });
  }

  #takeIdle(): ChildProcess | undefined {
    for (const [child, timer] of this.#idle) {
      clearTimeout(timer);
      this.#idle.delete(child);
      if (child.connected) return child;
    }
    return undefined;
  }

  #rest(child: ChildProcess): void {
    const stop = () => {
      this.#idle.delete(child);
      end(child);
    };
    this.#idle.set(child, setTimeout(stop, IDLE_MS).unref());
  }
}

/** For what people wait for. */
export const mediaReader = new MediaReader();

const running = new Set<ChildProcess>();
process.once("exit", () => running.forEach(end));

function end(child: ChildProcess): void {
  child.kill("SIGKILL");
}

async function start(): Promise<ChildProcess> {
  const loader = createRequire(__filename).resolve("tsx");
  const child = fork(PROGRAM, {
    execArgv: ["--import", pathToFileURL(loader).href],
    stdio: ["ignore", "ignore", "inherit", "ipc"],
  });
  running.add(child);
  child.once("exit", () => running.delete(child));
  child.unref();
  child.channel?.unref();
  await nextMessage(child);
  return child;
}

async function answerTo(child: ChildProcess, job: MediaJob, limitMs: number): Promise<MediaAnswer> {
  const timer = setTimeout(() => end(child), limitMs).unref();
  try {
    const answer = nextMessage(child);
    child.send(job);
    return (await answer) as MediaAnswer;
  } finally {
    clearTimeout(timer);
  }
}

function nextMessage(child: ChildProcess): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const settle = () => {
      child.off("message", take);
      child.off("exit", fail);
      child.off("error", fail);
    };
    const take = (message: unknown) => {
      settle();
      resolve(message);
    };
    const fail = (cause: unknown) => {
      settle();
      reject(new Error(`The process that opens media has ended (${cause})`));
    };
    child.on("message", take);
    child.on("exit", fail);
    child.on("error", fail);
  });
}
