import { expect, it, vi } from "vitest";
import type { PickedFile } from "../../../platform/pickedFile";
import { createNativeMedia, type NativeMediaDoors } from "./createNativeMedia";
import { safeName } from "./fileNames";
import type { MediaSelection } from "./MediaSelection";

function device(changes: Partial<NativeMediaDoors> = {}) {
  const removed: string[] = [];
  const media = createNativeMedia({
    photoLibrary: { pick: async () => [] },
    documents: { pick: async () => undefined },
    camera: { allow: async () => true, capture: async () => undefined },
    captures: { open: async () => undefined },
    microphone: { isAllowed: async () => true, request: async () => true },
    appState: { isActive: () => true, subscribe: () => () => undefined },
    readFileBytes: async () => new Uint8Array(3),
    fileToSend: async () => new Uint8Array(3),
    readFileBase64: async () => "",
    removeFile: async (uri) => void removed.push(uri),
    ...changes,
  });
  return { ...media, removed };
}

const file = (uri: string, contentType?: string): PickedFile => ({
  uri,
  fileName: undefined,
  contentType,
  byteLength: 3,
  isCopy: true,
});

it.each([
  ["a/b\\c\u0007.txt", "a_b_c_.txt"],
  ["  ", "attachment"],
  ["..", "attachment"],
  [".profile", ".profile"],
  [`${"x".repeat(300)}.jpeg`, `${"x".repeat(155)}.jpeg`],
  [`${"x".repeat(155)}😀.jpg`, `${"x".repeat(155)}.jpg`],
  [`a.${"x".repeat(300)}`, `a.${"x".repeat(158)}`],
])("saves %j as %j", (name, safe) => {
  expect(safeName(name)).toBe(safe);
});

it("takes all pictures of a choice, or none and leaves no copy behind", async () => {
  const types = ["image/png", undefined, "image/webp"];
  const good = device({
    photoLibrary: { pick: async () => types.map((type, place) => file(`${place}`, type)) },
  });
  const kinds = (await good.chooseNativeImages()).map(({ contentType }) => contentType);
  expect(kinds).toEqual(["image/png", "image/jpeg", "image/webp"]);

  const mixed = device({
    photoLibrary: { pick: async () => [file("a", "image/png"), file("b", "image/gif")] },
  });
  await expect(mixed.chooseNativeImages()).rejects.toThrow("GIF 请从表情面板选择");
  expect(mixed.removed).toEqual(["a", "b"]);
});

it("says so when more pictures are chosen than go out at once", async () => {
  const files = Array.from({ length: 11 }, (_, place) => file(`${place}`, "image/png"));
  const media = device({ photoLibrary: { pick: async () => files } });
  await expect(media.chooseNativeImages()).rejects.toThrow("最多选择 10 张");
  expect(media.removed).toHaveLength(11);
});

it("reads a file only in the size that it was chosen in, and within its kind's limit", async () => {
  const { selectionBytes } = device();
  const voice: MediaSelection = {
    uri: "v",
    fileName: "voice.m4a",
    contentType: "audio/mp4",
    byteLength: 3,
    kind: "voice",
  };
  expect(await selectionBytes(voice)).toHaveLength(3);
  const read = (byteLength: number) => selectionBytes({ ...voice, byteLength });
  await expect(read(0)).rejects.toThrow("文件为空");
  await expect(read(10 * 1024 * 1024 + 1)).rejects.toThrow("10 MiB");
  await expect(read(Number.NaN)).rejects.toThrow("10 MiB");
  await expect(read(4)).rejects.toThrow("文件已发生变化");
  const gone = device({ readFileBytes: () => Promise.reject(new Error("gone")) });
  await expect(gone.selectionBytes(voice)).rejects.toThrow("文件已发生变化");
});

it("opens no picker before the app is in front again", async () => {
  vi.useFakeTimers();
  try {
    let isActive = false;
    const listeners = new Set<(active: boolean) => void>();
    const appState = {
      isActive: () => isActive,
      subscribe(listener: (active: boolean) => void) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    };
    const pick = vi.fn(async () => [file("a")]);
    const media = device({ appState, photoLibrary: { pick } });
    const late = expect(media.chooseNativeMedia("image")).rejects.toThrow("操作已离开当前页面");
    await vi.advanceTimersByTimeAsync(2000);
    await late;

    const chosen = media.chooseNativeMedia("image");
    await vi.advanceTimersByTimeAsync(1000);
    expect(pick).not.toHaveBeenCalled();
    isActive = true;
    for (const listener of [...listeners]) listener(true);
    expect(await chosen).toMatchObject({ uri: "a" });
    expect(listeners.size).toBe(0);
  } finally {
    vi.useRealTimers();
  }
});

it("explains a camera or a microphone that may not be used", async () => {
  const { signal } = new AbortController();
  const photo = { kind: "image", scopeKey: "ann", conversationId: "ben" } as const;
  const noCamera = device({ camera: { allow: async () => false, capture: undefined } });
  await expect(noCamera.captureNativeMedia(photo, signal)).rejects.toThrow("无法打开相机");
  const silent = device({
    microphone: { isAllowed: async () => false, request: async () => false },
  });
  await expect(silent.captureNativeMedia({ ...photo, kind: "video" }, signal)).rejects.toThrow(
    "未取得麦克风权限",
  );
  const broken = device({
    camera: { allow: async () => true, capture: () => Promise.reject(new Error("busy")) },
  });
  await expect(broken.captureNativeMedia(photo, signal)).rejects.toThrow("无法打开相机");
});

it("gives what was taken while the app had ended to nobody else", async () => {
  const taken = { kind: "video", scopeKey: "ann", conversationId: "ben", file: file("a") } as const;
  const camera = { allow: async () => true, capture: undefined, interrupted: async () => taken };
  const phone = device({ camera });
  const found = await phone.interruptedCapture("ann");
  expect(found).toMatchObject({ conversationId: "ben", selection: { contentType: "video/mp4" } });
  expect(phone.removed).toEqual([]);
  expect(await phone.interruptedCapture("cid")).toBeUndefined();
  expect(phone.removed).toEqual(["a"]);
});
