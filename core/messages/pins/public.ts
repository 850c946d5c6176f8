export type * from "./PinnedChat";
export { PinnedChat, selectPinnedWindow } from "./PinnedChat";
