import type { DeviceFile } from "../../../../core/api/http";
import type { ConversationSummary } from "../../../../core/messages/chats/ConversationSummary";
import type { ChatPageValue } from "../../../ui/page/contracts";
import type { MediaSelection } from "../../media/MediaSelection";
import type { NativeSticker } from "../../media/stickers";
import type { DisposeSelection, NativeMediaDraftStore } from "../../state/NativeMediaDraftStore";
import type { Run } from "./MediaRunner";

export type MediaChat = Pick<ConversationSummary, "id" | "recipient">;

/** What uploads need of the device. */
export interface UploadDevice {
  readonly selectionContent: (selection: MediaSelection) => Promise<Uint8Array | DeviceFile>;
  readonly nativeStickerSelection: (bundle: NativeSticker) => Promise<MediaSelection>;
  readonly disposeSelection: DisposeSelection;
  readonly randomUuid: () => string;
  /** `start` is a reading of the high-resolution clock. */
  readonly mediaSendTiming: (stage: string, start: number) => void;
}

/** All that a step on the active draft goes by. */
export interface DraftWork extends Run {
  readonly conversation: MediaChat;
  readonly store: NativeMediaDraftStore;
  readonly page: Pick<ChatPageValue, "api" | "session" | "instance" | "user">;
  readonly canSend: () => boolean;
  readonly device: UploadDevice;
}
