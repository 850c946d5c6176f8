/** Small stores that tell only the rows whose own state has changed, and their readers. */
export { ChatHistoryActivity } from "./ChatHistoryActivity";
export {
  type ChatHighlightState,
  ChatRowHighlights,
  type RowHighlight,
  type RowSnapshot,
} from "./ChatRowHighlights";
export { ChatRowSubscriptions } from "./ChatRowSubscriptions";
export {
  type HistoryPrefetcher,
  RowVisibility,
  type RowVisibilityBundle,
  useRowVisibility,
  useVisibleHistoryPrefetch,
  useVisibleKey,
} from "./rowVisibility";
export { type ChatViewValue, createChatViewValue, VisibleKeyStore } from "./VisibleKeyStore";
