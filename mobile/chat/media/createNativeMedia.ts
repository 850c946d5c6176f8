import { MAX_AVATAR_BYTES } from "../../../core/api/accountRecords";
import type { DeviceFile } from "../../../core/api/http";
import { CoreError } from "../../../core/kernel/CoreError";
import {
  MAX_PRIVATE_ATTACHMENT_BYTES,
  MAX_PRIVATE_GIF_BYTES,
  MAX_PRIVATE_IMAGE_BYTES,
  MAX_PRIVATE_VOICE_BYTES,
  MOST_IMAGES_AT_ONCE,
} from "../../../core/messages/mediaLimits";
import type { CameraDoor, ChatCapture } from "../../../platform/cameraDoor";
import type { DocumentsDoor } from "../../../platform/documentsDoor";
import type { AppStateDoor } from "../../../platform/doors";
import type { MicrophoneDoor } from "../../../platform/microphoneDoor";
import type { PhotoLibraryDoor } from "../../../platform/photoLibraryDoor";
import type { CaptureKind, PickedFile } from "../../../platform/pickedFile";
import type { CaptureRequests } from "./CaptureRequests";
import { safeName } from "./fileNames";
import { pageLeft, waitForNativeForeground } from "./foreground";
import type { MediaSelection, StickerSelection } from "./MediaSelection";

export interface NativeMediaDoors {
  readonly photoLibrary: PhotoLibraryDoor;
  readonly documents: DocumentsDoor;
  readonly camera: CameraDoor;
  readonly captures: Pick<CaptureRequests, "open">;
  readonly microphone: MicrophoneDoor;
  readonly appState: AppStateDoor;
  readonly readFileBytes: (uri: string) => Promise<Uint8Array>;
  readonly fileToSend: (uri: string) => Promise<Uint8Array | DeviceFile>;
  readonly readFileBase64: (uri: string) => Promise<string>;
  readonly removeFile: (uri: string) => Promise<void>;
}

const MIB = 1024 * 1024;

const LIMITS: Readonly<Record<MediaSelection["kind"], number>> = {
  image: MAX_PRIVATE_IMAGE_BYTES,
  voice: MAX_PRIVATE_VOICE_BYTES,
  gif: MAX_PRIVATE_GIF_BYTES,
  video: MAX_PRIVATE_ATTACHMENT_BYTES,
  file: MAX_PRIVATE_ATTACHMENT_BYTES,
};

/**
 * What the server takes of a picture or a film, and what one is when the device does not say. It takes QuickTime, as
 * iPhones film, under the name of MP4.
 */
const CAPTURES = {
  image: {
    name: "image.jpg",
    type: "image/jpeg",
    accepted: ["image/jpeg", "image/png", "image/webp"],
    refusal: "请选择 JPEG、PNG 或 WebP 静态图片。GIF 请从表情面板选择。",
  },
  video: {
    name: "video.mp4",
    type: "video/mp4",
    accepted: ["video/mp4", "video/webm"],
    refusal: "请选择 MP4 或 WebM 视频。",
  },
} as const;

const refused = (message: string) => new CoreError("INVALID_MESSAGE", message);
const cameraFailed = () => refused("无法打开相机，请检查相机权限后重试。");

/** Passes on a failure that has its text already. */
const orElse = (failure: () => CoreError) => (error: unknown) => {
  throw error instanceof CoreError ? error : failure();
};

/** The content of a selection that may be sent and is what it was. */
async function read<Content extends { readonly byteLength: number }>(
  { uri, kind, byteLength }: MediaSelection,
  open: (uri: string) => Promise<Content>,
): Promise<Content> {
  const limit = LIMITS[kind];
  if (byteLength === 0) throw refused("文件为空，请重新选择。");
  if (!Number.isSafeInteger(byteLength) || byteLength < 1 || byteLength > limit) {
    throw new CoreError("INVALID_MESSAGE", `文件大小须在 ${limit / MIB} MiB 以内。`);
  }
  // One that can't be read any more has been moved or deleted.
  const content = await open(uri).catch(() => undefined);
  if (content?.byteLength !== byteLength) throw refused("文件已发生变化，请重新选择。");
  return content;
}

/** Where the app meets the device's pictures, files, camera and microphone. */
export function createNativeMedia(doors: NativeMediaDoors) {
  const { photoLibrary, documents, camera, captures, microphone, appState } = doors;

  const inFront = (signal?: AbortSignal) => waitForNativeForeground(appState, signal);

  /** Deletes the file of a selection that nobody needs any more, when the file is the app's own. */
  const disposeSelection = (selection: MediaSelection | StickerSelection | undefined): void => {
    if (!selection || !("owned" in selection) || !selection.owned) return;
    // A file that stays behind is the system's to clear, as everything in its cache.
    doors.removeFile(selection.uri).catch(() => undefined);
  };

  /** All of them, or none. */
  const selectCaptures = (kind: CaptureKind, files: readonly PickedFile[]): MediaSelection[] => {
    const { name, type, accepted, refusal } = CAPTURES[kind];
    const selections = files.map(
      ({ uri, fileName, contentType, byteLength, isCopy }): MediaSelection => ({
        uri,
        fileName: safeName(fileName ?? name),
        contentType: contentType === "video/quicktime" ? "video/mp4" : (contentType ?? type),
        byteLength,
        kind,
        owned: isCopy,
      }),
    );
    const isAccepted = ({ contentType }: MediaSelection) =>
      (accepted as readonly string[]).includes(contentType);
    // Not every device holds people to it, and to send the first ones alone would lose the others without a word.
    const areTooMany = selections.length > MOST_IMAGES_AT_ONCE;
    if (!areTooMany && selections.every(isAccepted)) return selections;
    for (const selection of selections) disposeSelection(selection);
    throw refused(areTooMany ? "一次最多选择 10 张图片。" : refusal);
  };

  const pickCaptures = async (kind: CaptureKind, most: number): Promise<MediaSelection[]> => {
    await inFront();
    const files = await photoLibrary
      .pick(kind, most)
      .catch(orElse(() => refused("系统相册未能完成选择。请检查照片与视频权限，或重新选择文件。")));
    return selectCaptures(kind, files);
  };

  const pickDocument = async (kind: "gif" | "file"): Promise<MediaSelection | undefined> => {
    await inFront();
    const file = await documents.pick(kind === "gif" ? "image/gif" : "*/*");
    return (
      file && {
        uri: file.uri,
        fileName: safeName(file.fileName ?? ""),
        contentType: kind === "gif" ? "image/gif" : "application/octet-stream",
        byteLength: file.byteLength,
        kind,
        owned: true,
      }
    );
  };

  const requestNativeRecordingPermission = async (signal: AbortSignal): Promise<void> => {
    const assertWanted = () => {
      if (signal.aborted) throw pageLeft();
    };
    assertWanted();
    let isAllowed = await microphone.isAllowed();
    assertWanted();
    if (!isAllowed) {
      isAllowed = await microphone.request();
      assertWanted();
    }
    if (!isAllowed) throw refused("未取得麦克风权限。请在系统设置中允许录音后重试。");
    await inFront(signal);
  };

  const capture = async (wanted: ChatCapture, signal: AbortSignal): Promise<MediaSelection[]> => {
    const { kind } = wanted;
    await inFront(signal);
    if (!(await camera.allow())) throw cameraFailed();
    await inFront(signal);
    if (kind === "video") await requestNativeRecordingPermission(signal);
    const taken = await (camera.capture?.(wanted) ?? captures.open(kind, signal));
    return selectCaptures(kind, taken ? [taken] : []);
  };

  return {
    disposeSelection,
    requestNativeRecordingPermission,

    /** Lets the person choose one; undefined when they choose none. Whoever gets it disposes of it. */
    chooseNativeMedia: async (
      kind: "image" | "video" | "gif" | "file",
    ): Promise<MediaSelection | undefined> =>
      kind === "image" || kind === "video" ? (await pickCaptures(kind, 1))[0] : pickDocument(kind),

    /** Lets the person choose several, in an order of their own. */
    chooseNativeImages: (): Promise<MediaSelection[]> => pickCaptures("image", MOST_IMAGES_AT_ONCE),

    /** One photo or film, or none. */
    captureNativeMedia: (wanted: ChatCapture, signal: AbortSignal): Promise<MediaSelection[]> =>
      capture(wanted, signal).catch(orElse(cameraFailed)),

    /** What was taken for a chat of this account while the system had ended the app. */
    async interruptedCapture(scopeKey: string) {
      const taken = await camera.interrupted?.();
      if (!taken) return undefined;
      const [selection] = selectCaptures(taken.kind, [taken.file]);
      if (selection && taken.scopeKey === scopeKey) return { ...taken, selection };
      disposeSelection(selection);
      return undefined;
    },

    selectionBytes: (selection: MediaSelection) => read(selection, doors.readFileBytes),

    /** What an upload sends. */
    selectionContent: (selection: MediaSelection) => read(selection, doors.fileToSend),

    async avatarBase64({ kind, uri, byteLength }: MediaSelection): Promise<string> {
      if (kind !== "image" || byteLength > MAX_AVATAR_BYTES) {
        throw refused("头像请选择 5 MB 以内的 JPEG、PNG 或 WebP 图片。");
      }
      return doors.readFileBase64(uri);
    },
  };
}
