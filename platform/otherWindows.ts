import type { OtherWindowsDoor } from "./otherWindowsDoor";

/** A phone has one. */
export const otherWindows: OtherWindowsDoor = {
  tell: () => undefined,
  subscribe: () => () => undefined,
};
