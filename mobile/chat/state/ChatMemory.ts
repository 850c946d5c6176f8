import type { ChatMessage, TextMessage } from "../../../core/messages/chatMessage";
import type { SessionPage } from "../../../core/session/state/SessionSnapshot";
import type { GroupDetails } from "../../../core/social/groupRecords";
import type { MediaPreviewGrants } from "../media/view/MediaPreviewGrants";
import type { HistoryBridge } from "./historyBridge";
import type { NativeDraftStore } from "./NativeDraftStore";
import type { NativeMediaDraftStore } from "./NativeMediaDraftStore";
import type { ReadingRow } from "./readingPosition";

/** What one chat keeps while the person stays signed in, so that it reopens where it was left. */
export interface ChatMemory {
  readonly drafts: NativeDraftStore;
  readonly media: NativeMediaDraftStore;
  /** Sent texts that are being changed, by client id, until that is saved. */
  readonly edits: Map<string, { readonly baseline: TextMessage; readonly text: string }>;
  /** Distance of the list from its newest end. */
  offset: number;
  readingRow?: ReadingRow | undefined;
  /** Which of the session's histories of the chat the fields below are about. */
  historyEpoch?: string | undefined;
  /** The first page of the history has been read. */
  initialized: boolean;
  /** Where the next older page starts; undefined once the history is exhausted. */
  cursor?: string | undefined;
  /** The session's recovery revision up to which the chat's history is known. */
  recoveryRevision?: number | undefined;
  /** The first-page read in flight. */
  initialPage?: Promise<SessionPage<ChatMessage>> | undefined;
  /** Open while messages may be missing between the newest ones and the loaded history. */
  historyBridge?: HistoryBridge | undefined;
  entryBufferChecked?: boolean | undefined;
  /** A group read that began when the chat was opened; `owner` tells which state of the group it is of. */
  entryGroup?:
    | { readonly owner: string; readonly read: Promise<GroupDetails | undefined> }
    | undefined;
  /** Of the chat's pictures; `owner` tells which login and which membership they hold for. */
  previews?: { readonly owner: string; readonly grants: MediaPreviewGrants } | undefined;
}
