import { type ChildProcess, fork } from "node:child_process";
import { createRequire } from "node:module";
import { resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { SerialQueue } from "../../lib/serialQueue";
import { UnreadableMedia } from "./renditions";
import type { MadeRendition } from "./webp";

/** What can be found out about a recording, or made of it. */
export interface RecordingTasks {
  film: { durationMs: number; width: number; height: number; preview: MadeRendition };
  /** How loud it is, in equal steps; 1 is the loudest possible. */
  voice: { durationMs: number; levels: number[] };
  /** The whole as an MP4 that every device plays. */
  filmCopy: Uint8Array;
  voiceCopy: Uint8Array;
}

export type RecordingTask = keyof RecordingTasks;

export interface Recording {
  contentType: string;
  bytes: Uint8Array;
  /** A longer one is refused before it is decoded. */
  maxDurationMs: number;
  /** How long the work on it may take. */
  limitMs: number;
}

export interface RecordingJob extends Recording {
  task: RecordingTask;
}

const PROGRAM = resolve(__dirname, "recordingProcess.ts");
const IDLE_MS = 60_000;

/**
 * Opens films and sound in one other process, one after another. A file that breaks it, fills its memory or
 * takes too long fails alone: the next one gets a new process. None of this keeps the server running.
 */
export class RecordingReader {
  readonly #queue = new SerialQueue();
  #process: ChildProcess | undefined;
  #idle: NodeJS.Timeout | undefined;

  constructor() {
    process.once("exit", () => this.#end());
  }

  open<Task extends RecordingTask>(task: Task, file: Recording): Promise<RecordingTasks[Task]> {
    return this.#queue.run(async () => {
      clearTimeout(this.#idle);
      this.#process ??= await this.#start();
      try {
        return (await answerTo(this.#process, { task, ...file })) as never;
      } catch (error) {
        if (error instanceof UnreadableMedia) throw error;
        this.#end();
        throw new UnreadableMedia(String(error));
      } finally {
        this.#idle = setTimeout(() => this.#end(), IDLE_MS).unref();
      }
    });
  }

  async #start(): Promise<ChildProcess> {
    const loader = createRequire(__filename).resolve("tsx");
    const child = fork(PROGRAM, {
      execArgv: ["--import", pathToFileURL(loader).href],
      serialization: "advanced",
      stdio: ["ignore", "ignore", "inherit", "ipc"],
    });
    child.unref();
    child.channel?.unref();
    child.once("exit", () => {
      if (this.#process === child) this.#process = undefined;
    });
    await nextMessage(child);
    return child;
  }

  #end(): void {
    this.#process?.kill("SIGKILL");
    this.#process = undefined;
  }
}

async function answerTo(child: ChildProcess, job: RecordingJob): Promise<unknown> {
  const timer = setTimeout(() => child.kill("SIGKILL"), job.limitMs).unref();
  try {
    const answer = nextMessage(child);
    child.send(job);
    const { result, failure } = (await answer) as { result?: unknown; failure?: string };
    if (failure !== undefined) throw new UnreadableMedia(failure);
    return result;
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
      reject(new Error(`The process that opens recordings has ended (${cause})`));
    };
    child.on("message", take);
    child.on("exit", fail);
    child.on("error", fail);
  });
}
