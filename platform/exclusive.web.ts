import type { Exclusively } from "./doors";

/** Windows of one browser share what the app keeps. Plain http addresses offer no locks. */
export const exclusively: Exclusively = async (name, task) => {
  const locks: LockManager | undefined = navigator.locks;
  return locks ? locks.request(name, task) : task();
};
