import type { TabStoreDoor } from "./tabStoreDoor";

/** An app on a phone is not loaded again: it goes on. */
export const tabStore: TabStoreDoor | undefined = undefined;
