import type { Exclusively } from "./doors";

/** A phone runs the program once. */
export const exclusively: Exclusively = (_name, task) => task();
