import type { OpenWindowsDoor } from "./doors";

/** A phone has one. */
export const openWindows: OpenWindowsDoor = {
  say: () => () => undefined,
  said: async () => new Set(),
  isSaidElsewhere: async () => false,
};
