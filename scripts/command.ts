import { type ChildProcess, spawn } from "node:child_process";
import { join, resolve } from "node:path";

export const root = resolve(__dirname, "..");

export interface CommandResult {
  ok: boolean;
  /** Everything it printed; empty when it printed straight to the terminal. */
  output: string;
}

export interface CommandOptions {
  /** Collects what the command prints, for commands that run side by side. */
  quiet?: boolean;
  env?: Record<string, string>;
}

/** Runs a script of an installed package, without the shell that would keep signals from it. */
export function runPackage(
  script: string,
  args: readonly string[],
  options?: CommandOptions,
): Promise<CommandResult> {
  return runProgram(process.execPath, [join(root, "node_modules", script), ...args], options);
}

/** Runs a program in the folder of the project; it ends with this process. */
export function runProgram(
  program: string,
  args: readonly string[],
  { quiet = false, env = {} }: CommandOptions = {},
): Promise<CommandResult> {
  const child = spawn(program, args, {
    cwd: root,
    env: { ...process.env, ...env },
    stdio: quiet ? ["ignore", "pipe", "pipe"] : ["ignore", "inherit", "inherit"],
  });
  running.add(child);
  const chunks: Buffer[] = [];
  child.stdout?.on("data", (chunk) => chunks.push(chunk));
  child.stderr?.on("data", (chunk) => chunks.push(chunk));
  return new Promise((done, fail) => {
    child.on("error", fail);
    child.on("close", (code) => {
      running.delete(child);
      done({ ok: code === 0, output: Buffer.concat(chunks).toString() });
    });
  });
}

const running = new Set<ChildProcess>();

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, () => {
    for (const child of running) child.kill(signal);
    // The server, started in the same process, has data to put away first.
    if (process.listenerCount(signal) === 0) process.exit(1);
  });
}
