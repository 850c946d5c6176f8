import type { CoreError } from "../../kernel/CoreError";
import type { PreparePrivateImageInput } from "../../messages/images";

export interface GroupAvatarImage {
  readonly bytes: Uint8Array;
  readonly contentType: PreparePrivateImageInput["contentType"];
}

export interface GroupAvatarEditorState {
  readonly phase:
    | "idle"
    | "selected"
    | "uploading"
    | "saving"
    | "confirmed"
    | "failed"
    | "uncertain";
  readonly busy: boolean;
  /** Names the chosen image; absent when the photo is to be removed. */
  readonly selectionId?: string | undefined;
  readonly removal?: boolean | undefined;
  readonly mediaId?: string | undefined;
  /** The group update that was submitted. As long as it is held, no other is sent. */
  readonly clientOperationId?: string | undefined;
  readonly error?: CoreError | undefined;
}

/** `progress` is the uploaded share, 0 to 1. */
export type GroupAvatarState = GroupAvatarEditorState & { readonly progress: number };
