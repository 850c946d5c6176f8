import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";

const program = resolve(__dirname, "../server/main.ts");

/** The real local server on a free port, with a data folder of its own. */
export class TestServer {
  readonly #dataDir: string;
  #process: ChildProcess;
  #origin: string;

  private constructor(dataDir: string, running: RunningProcess) {
    this.#dataDir = dataDir;
    this.#process = running.process;
    this.#origin = running.origin;
  }

  /** `preload`: a module of these tests that it loads before its own. */
  static async start(preload?: string): Promise<TestServer> {
    const dataDir = await mkdtemp(join(tmpdir(), "pelio-chat-"));
    return new TestServer(dataDir, await launch(dataDir, "0", preload));
  }

  get origin(): string {
    return this.#origin;
  }

  get pid(): number | undefined {
    return this.#process.pid;
  }

  /** Stops it as a crash would; what it had answered must be there after `resume`. */
  async kill(): Promise<void> {
    await end(this.#process, "SIGKILL");
  }

  /** Starts it again on the same address and data. */
  async resume(): Promise<void> {
    const running = await launch(this.#dataDir, new URL(this.#origin).port);
    this.#process = running.process;
    this.#origin = running.origin;
  }

  async close(): Promise<void> {
    await end(this.#process, "SIGTERM");
    await rm(this.#dataDir, { recursive: true, force: true });
  }
}

interface RunningProcess {
  process: ChildProcess;
  origin: string;
}

async function launch(dataDir: string, port: string, preload?: string): Promise<RunningProcess> {
  const loaded = preload ? ["--import", pathToFileURL(resolve(__dirname, preload)).href] : [];
  const child = fork(program, {
    execArgv: ["--import", "tsx", ...loaded],
    env: { ...process.env, HOST: "localhost", PORT: port, DATA_DIR: dataDir },
    stdio: ["ignore", "ignore", "inherit", "ipc"],
  });
  const origin = await new Promise<string>((started, failed) => {
    child.once("message", (message) => started((message as { origin: string }).origin));
    child.once("error", failed);
    child.once("exit", () => failed(new Error("The local server did not start.")));
  });
  return { process: child, origin };
}

async function end(child: ChildProcess, signal: NodeJS.Signals): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exited = once(child, "exit");
  child.kill(signal);
  await exited;
}
