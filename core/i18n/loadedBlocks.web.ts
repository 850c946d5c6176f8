import { LazyPart } from "../../lib/LazyPart";

/** A third of the program, of which a browser needs nothing for Chinese and English. */
const rows = new LazyPart(() => import("./translationBlocks"));

export const loadedBlocks = (): readonly string[] | undefined => rows.loaded?.translationBlocks;

export const loadBlocks = (): Promise<unknown> | undefined =>
  rows.loaded ? undefined : rows.load();
