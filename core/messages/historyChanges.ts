export {
  type ChatMessageChangeRange,
  changedChatRows,
  chatMessageChangeRange,
  selectChatMessages,
} from "./chatMessageList";
export { type EditedTextIndex, editedTextKey, indexEditedTexts } from "./editedTexts";
export {
  type HistoryChange,
  type HistoryRows,
  type HistoryVisitor,
  historyChange,
  rememberHistoryChange,
  visitHistoryChanges,
} from "./historyLog";
