/*
 * Takes a chosen image, or the wish to remove the photo, through upload, retention and the group
 * update, and publishes each step to its listeners. Every attempt runs on one editor state that
 * remembers the media id and the operation id, which lets a repeated save resume an upload or ask
 * about an update already sent. Progress is kept beside that state, so frequent progress reports
 * leave the editor object untouched. The workflow is tied to the session it was built in: when the
 * session's generation or scope changes it disposes itself, and pending work ends at its next
 * check.
 */
import { Listeners } from "../../../lib/subscribable";
import type { ApiClient } from "../../api/contract";
import { CoreError, toCoreError } from "../../kernel/CoreError";
import { isOutcomeOpen } from "../../kernel/openOutcome";
import {
  type PreparePrivateImageInput,
  PreparePrivateImageInputSchema,
  type PrivateImageReferenceV2,
} from "../../messages/images";
import type { SessionController } from "../../session/SessionController";
import type { SessionSnapshot } from "../../session/state/SessionSnapshot";
import { canManageGroup } from "../groupPermissions";
import type { GroupAvatarPointer } from "../groupPhotoPointer";
import type {
  GroupAvatarEditorState,
  GroupAvatarImage,
  GroupAvatarState,
} from "./groupAvatarState";
import { stageGroupAvatar } from "./groupAvatarUpload";

type AvatarApi = Pick<
  ApiClient,
  | "getPrivateImage"
  | "preparePrivateImage"
  | "uploadPrivateImage"
  | "retainPrivateImage"
  | "cancelPrivateImage"
>;

type AvatarSession = Pick<
  SessionController,
  | "snapshot"
  | "subscribe"
  | "supportsGroupAvatar"
  | "getGroupDetails"
  | "updateGroupInfo"
  | "getGroupMutationState"
  | "reconcileGroupMutation"
>;

/** Changes the photo of one generation of a group: choose, upload, point the group at it. */
export class GroupAvatarWorkflow {
  readonly #api: AvatarApi;
  readonly #session: AvatarSession;
  readonly #groupId: string;
  readonly #groupCreatedAtMs: number;
  readonly #createId: () => string;
  readonly #generation: number;
  readonly #scopeKey: string;
  readonly #instanceId: string;
  /**
   * One controller for the whole lifetime. Its signal cancels requests and also marks the workflow
   * as disposed, which can't be undone.
   */
  readonly #requests = new AbortController();
  readonly #listeners = new Listeners();
  readonly #leaveSession: () => void;
  #editor: GroupAvatarEditorState = { phase: "idle", busy: false };
  /**
   * Built from the editor state above, so it must be initialised after it.
   */
  #state: GroupAvatarState = { ...this.#editor, progress: 0 };
  #image: GroupAvatarImage | undefined;
  /**
   * Identifies the upload to the server. It outlives a failed save, so a retry prepares the same
   * upload; a new selection or an expired preparation replaces it.
   */
  #uploadId: string | undefined;
  /**
   * True once the uploaded image is known to be retained. From then on a retry skips that request
   * and discarding no longer cancels the media.
   */
  #isRetained = false;

  constructor(
    api: AvatarApi,
    session: AvatarSession,
    groupId: string,
    groupCreatedAtMs: number,
    createId: () => string,
  ) {
    // Generation and scope are fixed here; later snapshots are compared with these values.
    const { generation, scope } = session.snapshot;
    if (!scope) throw new CoreError("IM_NOT_READY", "请先连接服务器。");
    this.#api = api;
    this.#session = session;
    this.#groupId = groupId;
    this.#groupCreatedAtMs = groupCreatedAtMs;
    this.#createId = createId;
    this.#generation = generation;
    this.#scopeKey = scope.scopeKey;
    this.#instanceId = scope.instanceId;
    this.#leaveSession = session.subscribe((snapshot) => {
      if (!this.#isOwn(snapshot)) this.dispose();
    });
  }

  get snapshot(): GroupAvatarState {
    return this.#state;
  }

  /** Stays the same object while only the progress changes. */
  get editorSnapshot(): GroupAvatarEditorState {
    return this.#editor;
  }

  readonly subscribe = this.#listeners.subscribe;

  selectedSource(): GroupAvatarImage | undefined {
    return this.#image && copyImage(this.#image);
  }

  /** Chooses a new photo, or with null its removal. */
  async select(image: GroupAvatarImage | null): Promise<void> {
    this.#assertCurrent();
    // An operation id remains even after a confirmed or failed update, so a new choice needs an
    // explicit discard first.
    if (this.#editor.busy || this.#editor.clientOperationId !== undefined) {
      throw refused("请先检查原头像操作。");
    }
    const uploadId = image ? this.#createId() : undefined;
    // Parsed just for its checks: an image that the schema rejects throws here, before the earlier
    // choice is discarded.
    if (image) this.#uploadInput(image, uploadId);
    await this.discard();
    // Discarding may have waited for the server, and the session can have changed meanwhile.
    this.#assertCurrent();
    // A private copy, so the caller may reuse or change its buffer without altering what gets
    // uploaded.
    this.#image = image ? copyImage(image) : undefined;
    this.#uploadId = uploadId;
    this.#publish({ phase: "selected", selectionId: uploadId, removal: !image, error: undefined });
  }

  /** Submits the choice once; called again it asks how that ended. Failures stand in the state. */
  async save(): Promise<void> {
    const { busy, clientOperationId, removal } = this.#editor;
    if (busy) return;
    if (clientOperationId !== undefined) return this.check();
    if (!this.#image && !removal) return;
    // Published before the first await, so a second save in the meantime sees the busy flag and
    // returns.
    this.#publish({ busy: true, error: undefined });
    try {
      await this.#submit();
    } catch (failure) {
      // Runs while the state is still busy, so no new attempt can start before the upload id has
      // been replaced.
      await this.#renewExpiredUpload(failure);
      this.#publish({ phase: this.#phaseAfterFailure(), error: toCoreError(failure) });
    }
    this.#publish({ busy: false });
  }

  async #submit(): Promise<void> {
    await this.#assertManageable();
    const image = this.#image;
    const reference = image && (await this.#upload(image));
    // Asked again because the upload takes time, in which the role or the group's generation may
    // have changed.
    await this.#assertManageable();
    // Without this check a missing reference would turn into null below, which removes the group's
    // photo.
    if (!reference && !this.#editor.removal) {
      throw new CoreError("INVALID_RESPONSE", "头像资源尚未确认。");
    }
    const avatar: GroupAvatarPointer | null = reference
      ? {
          instanceId: this.#instanceId,
          mediaId: reference.mediaId,
          groupCreatedAtMs: this.#groupCreatedAtMs,
        }
      : null;
    const clientOperationId = this.#createId();
    // The id must stand in the state before the request leaves. If the request fails, it shows
    // that the update may have arrived, and the next save checks it instead of sending another.
    this.#publish({ phase: "saving", clientOperationId });
    await this.#session.updateGroupInfo({ groupId: this.#groupId, clientOperationId, avatar });
    this.#assertCurrent();
    // The bytes aren't needed after success. The operation id stays, so the workflow has to be
    // discarded before the next choice.
    this.#image = undefined;
    this.#publish({ phase: "confirmed" }, 1);
  }

  async #upload(image: GroupAvatarImage): Promise<PrivateImageReferenceV2> {
    if (this.#uploadId === undefined) throw refused("原上传身份不可用，请重新选择图片。");
    const { signal } = this.#requests;
    // Holds the exact editor object of the running upload. Progress reports leave that object in
    // place while any other change replaces it, so an identity comparison is enough to spot a late
    // report.
    let uploading: GroupAvatarEditorState | undefined;
    const { reference, isRetained } = await stageGroupAvatar({
      api: this.#api,
      input: this.#uploadInput(image, this.#uploadId),
      bytes: image.bytes,
      mediaId: this.#editor.mediaId,
      signal,
      assertCurrent: () => this.#assertCurrent(),
      onPrepared: (mediaId) => {
        this.#publish({ phase: "uploading", mediaId });
        uploading = this.#editor;
      },
      onProgress: (sent, total) => {
        // Late progress must not touch a state that has moved on.
        if (signal.aborted || uploading !== this.#editor) return;
        // A total of zero counts as no progress instead of dividing by it, and more bytes sent
        // than the total is capped at 1.
        const progress = total > 0 ? Math.min(1, sent / total) : 0;
        if (progress !== this.#state.progress) this.#publishProgress(progress);
      },
    });
    // Compares with the media id in the editor state, so that id must have been published before
    // this point.
    this.#assertOwnReference(reference);
    // Only ever raises the flag: a retention noted by an earlier attempt isn't lost when this one
    // reports false.
    this.#isRetained ||= isRetained;
    if (!this.#isRetained) {
      await this.#api.retainPrivateImage(reference.mediaId, signal);
      this.#assertCurrent();
      // Set as soon as the request succeeded, so if a later step fails, the next save goes on
      // without retaining again.
      this.#isRetained = true;
    }
    return reference;
  }

  /** An expired preparation can't be taken up again: the next attempt uploads the same image anew. */
  async #renewExpiredUpload(failure: unknown): Promise<void> {
    // Other failures keep the upload id and the media id, which is what lets the next save resume.
    if (!(failure instanceof CoreError) || failure.code !== "MEDIA_PREPARATION_EXPIRED") return;
    const { mediaId } = this.#editor;
    if (mediaId !== undefined) {
      // The server may have dropped it already.
      await this.#api.cancelPrivateImage(mediaId, this.#requests.signal).catch(() => undefined);
    }
    this.#uploadId = this.#createId();
    // With no media id the next save starts from a fresh preparation, so the progress goes back to
    // 0.
    this.#publish({ mediaId: undefined, selectionId: this.#uploadId }, 0);
  }

  /**
   * Decides whether a failed attempt may still take effect. Without an operation id nothing was
   * sent, so it is "failed". With one, the session's latest operation counts only if it carries
   * the same id: a timeout that leaves it pending gives "uncertain", while a settled outcome or
   * another operation's id gives "failed".
   */
  #phaseAfterFailure(): "failed" | "uncertain" {
    const { clientOperationId } = this.#editor;
    if (clientOperationId === undefined) return "failed";
    const latest = this.#session.getGroupMutationState(this.#groupId);
    const isOwn = latest.state !== "idle" && latest.clientOperationId === clientOperationId;
    return isOwn && isOutcomeOpen(latest.state) ? "uncertain" : "failed";
  }

  /** Asks how the submitted update ended. */
  async check(): Promise<void> {
    const { busy, clientOperationId } = this.#editor;
    if (busy || clientOperationId === undefined) return;
    this.#publish({ busy: true, error: undefined });
    try {
      // Inside the try, so that a lost connection ends up as an error in the state and not as a
      // rejected promise.
      this.#assertCurrent();
      const groupId = this.#groupId;
      const result = await this.#session.reconcileGroupMutation({ groupId, clientOperationId });
      this.#assertCurrent();
      if (result.state === "confirmed") this.#image = undefined;
      const unsettled = result.state === "pending" ? "uncertain" : "failed";
      // An answer of "pending" keeps the question open as "uncertain"; anything else that isn't
      // "confirmed" counts as failed.
      this.#publish({ phase: result.state === "confirmed" ? "confirmed" : unsettled });
    } catch (failure) {
      // The phase is left alone, because a failed question says nothing about how the update
      // ended.
      this.#publish({ error: toCoreError(failure) });
    }
    this.#publish({ busy: false });
  }

  /** Drops the choice, and the image that was uploaded for it. */
  async discard(): Promise<void> {
    this.#assertCurrent();
    const { busy, clientOperationId, mediaId } = this.#editor;
    if (busy) throw refused("头像操作仍在处理中。");
    // While the outcome is open, dropping the operation id would lose the means to ask about it.
    if (
      clientOperationId !== undefined &&
      isOutcomeOpen(this.#session.getGroupMutationState(this.#groupId).state)
    ) {
      throw refused("原操作结果未确认，请先检查。");
    }
    // A retained image is left alone, since an update that points at it may have been sent.
    if (mediaId !== undefined && !this.#isRetained) {
      // Busy, so that no save begins with an image that is going away.
      this.#publish({ busy: true });
      try {
        await this.#api.cancelPrivateImage(mediaId, this.#requests.signal);
      } finally {
        // If cancelling fails, the error goes to the caller and the choice is kept, but the
        // workflow can be used again.
        this.#publish({ busy: false });
      }
      this.#assertCurrent();
    }
    this.#image = undefined;
    this.#uploadId = undefined;
    this.#isRetained = false;
    // Replaces the whole state instead of merging, which also clears the operation id, the media
    // id, the removal mark and any error.
    this.#replace({ phase: "idle", busy: false }, 0);
  }

  dispose(): void {
    // Comes first, because from here on state changes are ignored and the session check throws.
    this.#requests.abort();
    // A session that calls its listener during subscribe gets here before the constructor has
    // stored the function, hence the optional call.
    this.#leaveSession?.();
    this.#image = undefined;
    this.#listeners.clear();
  }

  #uploadInput(
    { bytes, contentType }: GroupAvatarImage,
    clientUploadId: string | undefined,
  ): PreparePrivateImageInput {
    return PreparePrivateImageInputSchema.parse({
      groupId: this.#groupId,
      purpose: "group-avatar",
      clientUploadId,
      contentType,
      byteLength: bytes.byteLength,
    });
  }

  #isOwn({ generation, scope }: SessionSnapshot): boolean {
    return generation === this.#generation && scope?.scopeKey === this.#scopeKey;
  }

  /**
   * Throws unless the workflow is still live, in its own session and connected. It is repeated
   * after awaits because each of them gives the session time to change. The stale case is tested
   * first, so a switched session isn't reported as a mere connection problem.
   */
  #assertCurrent(): void {
    const { snapshot, supportsGroupAvatar } = this.#session;
    if (this.#requests.signal.aborted || !this.#isOwn(snapshot)) {
      throw new CoreError("STALE_SESSION", "会话已切换。");
    }
    if (snapshot.phase !== "ready" || !supportsGroupAvatar) {
      throw new CoreError("IM_NOT_READY", "群头像暂不可修改，请恢复连接。");
    }
  }

  async #assertManageable(): Promise<void> {
    this.#assertCurrent();
    const group = await this.#session.getGroupDetails(this.#groupId);
    this.#assertCurrent();
    // A group with the same id but another creation time is a different generation, and this photo
    // wasn't chosen for it.
    const isSame = group.id === this.#groupId && group.createdAtMs === this.#groupCreatedAtMs;
    if (!isSame || !canManageGroup(group)) {
      throw refused("群资料或管理权限已变化，请重新加载。");
    }
  }

  /**
   * Guards against a response for other media: its pointer would otherwise be built from a media
   * id that belongs to another group, generation or upload.
   */
  #assertOwnReference(reference: PrivateImageReferenceV2): void {
    const isOwn =
      reference.instanceId === this.#instanceId &&
      reference.mediaId === this.#editor.mediaId &&
      reference.groupId === this.#groupId &&
      reference.groupCreatedAtMs === this.#groupCreatedAtMs;
    if (!isOwn) throw new CoreError("INVALID_RESPONSE", "头像资源不属于当前群组。");
  }

  /**
   * Merges into the current editor state. A field passed as undefined is cleared, while a field
   * left out keeps its value, as the progress does when it isn't given.
   */
  #publish(change: Partial<GroupAvatarEditorState>, progress = this.#state.progress): void {
    this.#replace({ ...this.#editor, ...change }, progress);
  }

  #publishProgress(progress: number): void {
    // Makes a new outer state but leaves the editor object as it is, so observers of the editor
    // alone see no change.
    this.#state = { ...this.#state, progress };
    this.#listeners.notify();
  }

  #replace(editor: GroupAvatarEditorState, progress: number): void {
    // After disposal the last state stays visible unchanged, even when a pending request still
    // finishes.
    if (this.#requests.signal.aborted) return;
    this.#editor = editor;
    this.#state = { ...editor, progress };
    this.#listeners.notify();
  }
}

function copyImage({ bytes, contentType }: GroupAvatarImage): GroupAvatarImage {
  // slice copies the bytes into a new buffer; a spread of the image object would share them.
  return { bytes: bytes.slice(), contentType };
}

function refused(message: string): CoreError {
  return new CoreError("INVALID_GROUP", message);
}
