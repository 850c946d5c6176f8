import { createHash, randomFillSync, randomUUID } from "node:crypto";
import { copyFile, mkdir, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { imagePicker } from "./imagePicker";

/** What a person did outside the app, and what other apps got. */
export interface Outside {
  /** Files in the folder that the person chose, by name. */
  readonly saved: Map<string, Buffer>;
  /** Where the copies lie that were handed to another app. */
  readonly shared: string[];
  /** The system's own pages: the app is in the background meanwhile. */
  readonly visit: () => Promise<void>;
}

type Options = Readonly<Record<string, string | boolean | undefined>>;

/** The Expo modules that the app calls, over a folder of this machine. */
export function expoModules(folder: string, outside: Outside) {
  const secrets = new Map<string, string>();
  return {
    ExponentConstants: {
      executionEnvironment: "bare",
      manifest: JSON.stringify({ name: "Pelio Chat", slug: "pelio-chat", extra: {} }),
    },
    ExpoApplication: {
      applicationId: "chat.pelio.app.preview",
      applicationName: "Pelio Chat",
      nativeApplicationVersion: "1.0.0",
    },
    ExpoCrypto: {
      randomUUID,
      getRandomValues: (bytes: Uint8Array) => void randomFillSync(bytes),
      digestStringAsync: async (_: string, text: string) =>
        createHash("sha256").update(text).digest("hex"),
    },
    ExpoLocalization: { getLocales: () => [{ languageTag: "en-US" }] },
    ExpoNetwork: { getNetworkStateAsync: async () => ({ type: "WIFI", isConnected: true }) },
    ExpoSecureStore: {
      getValueWithKeyAsync: async (key: string) => secrets.get(key) ?? null,
      setValueWithKeyAsync: async (text: string, key: string) => void secrets.set(key, text),
      deleteValueWithKeyAsync: async (key: string) => void secrets.delete(key),
    },
    ExpoSharing: {
      async shareAsync(uri: string) {
        outside.shared.push(fileURLToPath(uri));
        await outside.visit();
      },
    },
    ExponentFileSystem: fileSystem(folder, outside),
    ExponentImagePicker: imagePicker(folder, outside),
  };
}

/** The package writes to folders of no other provider. */
const FOLDERS = "content://com.android.externalstorage.documents/tree/primary:";

function fileSystem(folder: string, { saved, visit }: Outside) {
  const uri = (name: string) => `${pathToFileURL(join(folder, name))}/`;
  const read = async (from: string) => saved.get(from) ?? readFile(fileURLToPath(from));
  return {
    documentDirectory: uri("files"),
    cacheDirectory: uri("cache"),
    async getInfoAsync(path: string) {
      const info = await stat(fileURLToPath(path)).catch(() => undefined);
      if (!info) return { exists: false, isDirectory: false };
      const { size, mtimeMs } = info;
      const isDirectory = info.isDirectory();
      return { exists: true, uri: path, size, isDirectory, modificationTime: mtimeMs / 1000 };
    },
    readAsStringAsync: async (path: string, { encoding }: Options = {}) =>
      (await read(path)).toString(encoding === "base64" ? "base64" : "utf8"),
    async writeAsStringAsync(path: string, text: string, { encoding }: Options = {}) {
      const bytes = Buffer.from(text, encoding === "base64" ? "base64" : "utf8");
      if (saved.has(path)) saved.set(path, bytes);
      else await writeFile(fileURLToPath(path), bytes);
    },
    makeDirectoryAsync: async (path: string, { intermediates }: Options = {}) =>
      void (await mkdir(fileURLToPath(path), { recursive: intermediates === true })),
    readDirectoryAsync: (path: string) => readdir(fileURLToPath(path)),
    deleteAsync: (path: string, { idempotent }: Options = {}) =>
      rm(fileURLToPath(path), { recursive: true, force: idempotent === true }),
    moveAsync: ({ from, to }: { from: string; to: string }) =>
      rename(fileURLToPath(from), fileURLToPath(to)),
    copyAsync: ({ from, to }: { from: string; to: string }) =>
      copyFile(fileURLToPath(from), fileURLToPath(to)),
    /** The person takes the folder that is shown. Android begins with one that it gives to nobody. */
    async requestDirectoryPermissionsAsync(shown: string | null) {
      await visit();
      return { granted: shown?.startsWith(FOLDERS) ?? false, directoryUri: shown };
    },
    async createSAFFileAsync(directory: string, name: string) {
      const file = `${directory}/${name}`;
      saved.set(file, Buffer.alloc(0));
      return file;
    },
    async downloadResumableStartAsync(
      url: string,
      path: string,
      _id: string,
      options: { headers?: Record<string, string> },
    ) {
      const answer = await fetch(url, options);
      await mkdir(dirname(fileURLToPath(path)), { recursive: true });
      await writeFile(fileURLToPath(path), Buffer.from(await answer.arrayBuffer()));
      return { uri: path, status: answer.status, headers: {} };
    },
  };
}
