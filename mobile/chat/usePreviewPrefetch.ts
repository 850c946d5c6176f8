import type { RowStores } from "./list/RowStores";
import type { ChatPage } from "./state/ChatPage";
import type { ChatMediaAccess } from "./useChatMedia";

/**
 * The place for fetching pictures ahead of the reader, who scrolls up. `rows.firstVisible` tells where the
 * screen begins. Until it fetches any, rows load their pictures when they are drawn.
 */
export function usePreviewPrefetch(
  _page: ChatPage,
  _media: ChatMediaAccess,
  _rows: RowStores,
): void {}
