import { beforeEach, expect, it } from "vitest";
import type { PrivateDownloadsDoor } from "../../../platform/doors";
import { MediaCacheScope } from "./MediaCacheScope";
import { createPrivateDownload } from "./privateDownloads";

const digest = {
  sha256Hex: async (text: string) => `hash of ${text}`,
  randomUuid: () => "uuid",
};
let files: Set<string>;
let answer: { status: number; size?: number };
let controller: AbortController;
let duringDownload: () => void;

const door: PrivateDownloadsDoor = {
  available: true,
  create: (name) => ({
    async download() {
      files.add(name);
      duringDownload();
      return { uri: `file:///${name}`, ...answer };
    },
    async remove() {
      files.delete(name);
    },
  }),
};

const download = (fileName = "group-avatar.webp", scope = "anna") =>
  createPrivateDownload(door, digest)(
    "https://chat.test/a",
    fileName,
    10,
    controller.signal,
    scope,
  );

beforeEach(() => {
  files = new Set();
  answer = { status: 200, size: 10 };
  controller = new AbortController();
  duringDownload = () => undefined;
});

it("keeps a complete file until its caller deletes it", async () => {
  const file = await download();
  expect(file.uri).toBe("file:///velmar-hash of anna-uuid.webp");
  expect(files.size).toBe(1);
  await file.cleanup();
  expect(files.size).toBe(0);
  expect((await download("no extension")).uri).toMatch(/\.bin$/);
});

it.each([
  ["a refusal", { status: 403, size: 10 }, "文件下载失败，请重新获取。"],
  ["half a file", { status: 200, size: 9 }, "文件下载未完成，请重新获取。"],
  ["no file", { status: 200 }, "文件下载未完成，请重新获取。"],
])("leaves nothing behind after %s", async (_, given, message) => {
  answer = given;
  await expect(download()).rejects.toMatchObject({ code: "INVALID_MESSAGE", message });
  expect(files.size).toBe(0);
});

it("says so when it was cancelled, before and while it ran", async () => {
  duringDownload = () => controller.abort();
  await expect(download()).rejects.toMatchObject({ code: "REQUEST_CANCELLED" });
  await expect(download()).rejects.toMatchObject({ code: "REQUEST_CANCELLED" });
  expect(files.size).toBe(0);
});

it("names an account once, again after a failure, and never without a key", async () => {
  let asked = 0;
  const scope = new MediaCacheScope("anna", async () => {
    asked += 1;
    if (asked === 1) throw new Error("busy");
    return "hash";
  });
  await expect(scope.hash()).rejects.toThrow("busy");
  expect(await Promise.all([scope.hash(), scope.hash()])).toEqual(["hash", "hash"]);
  expect(asked).toBe(2);
  await expect(download("a.webp", "")).rejects.toMatchObject({ code: "STALE_SESSION" });
});
