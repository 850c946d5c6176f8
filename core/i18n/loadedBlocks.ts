import { translationBlocks } from "./translationBlocks";

/** The translation rows lie in the program; nothing reads them before the first lookup. */
export const loadedBlocks = (): readonly string[] | undefined => translationBlocks;

export const loadBlocks = (): Promise<unknown> | undefined => undefined;
