export type * from "./VisiblePresence";
export { presenceLabel, profileHasChanges, VisiblePresence } from "./VisiblePresence";
