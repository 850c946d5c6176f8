import { beforeEach, expect, it } from "vitest";
import type { FileExportsDoor } from "../../../platform/fileExportsDoor";
import { createFileExports } from "./fileExports";
import { sharedFileName } from "./fileNames";

let abort: AbortController;
/** Every file that is there, and what happened to it. */
let files: Set<string>;
let log: string[];
/** Called with each step before it is done. */
let before: (step: string) => void;

const step = (text: string) => {
  log.push(text);
  before(text);
};
const exports: FileExportsDoor = {
  async chooseFolder() {
    step("choose");
    return {
      read: async (uri) => `content of ${uri}`,
      async create(name, type) {
        files.add(name);
        step(`create ${type}`);
        return {
          write: async (content) => step(`write ${content}`),
          remove: async () => void files.delete(name),
        };
      },
    };
  },
  canShare: async () => true,
  copyToShare: (folder, name) => ({
    async fill() {
      files.add(folder);
      step(`copy ${name}`);
    },
    open: async (title) => step(`open ${title}`),
    remove: async () => void files.delete(folder),
  }),
};
const device = createFileExports({
  exports,
  sha256Hex: async () => "hash",
  randomUuid: () => "uuid",
  async download(uri) {
    files.add(uri);
    return { uri, cleanup: async () => void files.delete(uri) };
  },
});

beforeEach(() => {
  abort = new AbortController();
  files = new Set();
  log = [];
  before = () => undefined;
});

it("saves a picture where the person wants it", async () => {
  expect(await device.saveImageToDevice("file:a", abort.signal)).toBe(true);
  expect(log).toEqual(["choose", "create image/webp", "write content of file:a"]);
  expect([...files][0]).toMatch(/^Pelio Chat-\d+\.webp$/);
});

it("leaves no half picture behind", async () => {
  before = (text) => {
    if (text.startsWith("write")) throw new Error("The card is full");
  };
  await expect(device.saveImageToDevice("file:a", abort.signal)).rejects.toThrow("full");
  before = (text) => {
    if (text.startsWith("create")) abort.abort();
  };
  await expect(device.saveImageToDevice("file:a", abort.signal)).rejects.toMatchObject({
    message: "已取消保存。",
  });
  expect(files.size).toBe(0);
  expect(await device.saveImageToDevice("file:a", abort.signal)).toBe(false);
});

it("hands a copy on under its name, which stays for the other app", async () => {
  const share = () => device.downloadAndShareFile("url", "a/b.pdf", 3, abort.signal, "anna");
  await share();
  expect(log).toEqual(["copy a_b.pdf", "open a/b.pdf"]);
  expect([...files]).toEqual(["velmar-hash-uuid-share/"]);
  before = () => abort.abort();
  await expect(share()).rejects.toMatchObject({ message: "已取消下载。" });
  expect(files.size).toBe(0);
});

it.each([
  ["a\\b/c\u0007.txt", "a_b_c_.txt"],
  ["  ", "attachment"],
  ["..", "attachment"],
  ["x".repeat(200), "x".repeat(160)],
  // Three bytes each: as many as fit into 255 with the extension.
  [`${"计".repeat(150)}.pdf`, `${"计".repeat(83)}.pdf`],
  ["🌰".repeat(100), "🌰".repeat(63)],
])("shares %s as %s", (name, shared) => {
  expect(sharedFileName(name)).toBe(shared);
});
