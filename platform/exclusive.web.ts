import type { Exclusively } from "./doors";

/**
 * Windows of one browser share what the app keeps. Plain http addresses offer no locks, and a browser that stores
 * nothing refuses them: there each window is alone.
 */
export const exclusively: Exclusively = async (name, task) => {
  const locks: LockManager | undefined = navigator.locks;
  let running: ReturnType<typeof task> | undefined;
  const run = () => {
    running ??= task();
    return running;
  };
  await locks?.request(name, run).catch(() => undefined);
  return run();
};
