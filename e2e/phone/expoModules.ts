import { createHash, randomFillSync, randomUUID } from "node:crypto";
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { root } from "../../scripts/command";
import { expoAudio } from "./expoAudio";
import { expoCrypto } from "./expoCrypto";
import { expoFetch, type SharedObject } from "./expoFetch";
import { expoFiles } from "./expoFiles";
import { imagePicker } from "./imagePicker";
import type { PhonePermission } from "./PhonePermission";

/** What a person did outside the app, and what other apps got. */
export interface Outside {
  /** Files that are not the app's own, by their address. */
  readonly saved: Map<string, Buffer>;
  /** Where the copies lie that were handed to another app. */
  readonly shared: string[];
  /** The players for which Android silences other apps. */
  readonly sounding: Set<object>;
  readonly camera: PhonePermission;
  readonly microphone: PhonePermission;
  readonly turn: (isInFront: boolean) => void;
  /** The system's own pages: the app is in the background meanwhile. */
  readonly visit: () => Promise<void>;
}

type Options = Readonly<Record<string, string | boolean | undefined>>;

/** What of these modules has classes is made anew for each start of the app. */
export const expoClasses = (SharedObject: SharedObject, folder: string, outside: Outside) => ({
  ExpoAudio: expoAudio(SharedObject, folder, outside),
  ExpoCryptoAES: expoCrypto(SharedObject),
  ExpoFetchModule: expoFetch(SharedObject),
  FileSystem: expoFiles(SharedObject, folder, outside.saved),
});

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
    ExpoCamera: outside.camera.calls("Camera", outside.turn),
    ExpoCrypto: {
      randomUUID,
      getRandomValues: (bytes: Uint8Array) => void randomFillSync(bytes),
      digestStringAsync: async (algorithm: string, text: string) =>
        createHash(algorithm.replace("-", "")).update(text).digest("hex"),
    },
    ExpoDocumentPicker: {
      /** The person takes the file that came last. */
      async getDocumentAsync({ copyToCacheDirectory }: Options) {
        if (copyToCacheDirectory) throw new Error("It copies on the thread that draws");
        await outside.visit();
        const [uri = "", { length: size } = Buffer.alloc(0)] = [...outside.saved].at(-1) ?? [];
        const name = decodeURIComponent(uri).replace(/^.*[/:]/, "");
        return { canceled: false, assets: [{ uri, name, mimeType: null, size, lastModified: 0 }] };
      },
    },
    ExpoLocalization: { getLocales: () => [{ languageTag: "en-US" }] },
    ExpoNetwork: { getNetworkStateAsync: async () => NETWORK },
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

const NETWORK = { type: "WIFI", isConnected: true, isInternetReachable: true };

/** A picture that comes with the app: Android gives each a name of small letters, its folders included. */
async function packaged(wanted: string): Promise<Buffer> {
  const assets = await readdir(join(root, "assets"), { recursive: true, encoding: "utf8" });
  const name = (path: string) =>
    path
      .replace(/\.\w+$/, "")
      .replaceAll("/", "_")
      .replace(/[^a-z0-9_]/g, "");
  const found = assets.find((path) => `assets_${name(path)}` === wanted);
  if (!found) throw new Error(`No resource found with the name '${wanted}'`);
  return readFile(join(root, "assets", found));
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
    deleteAsync: async (path: string, { idempotent }: Options = {}) =>
      saved.delete(path) ||
      rm(fileURLToPath(path), { recursive: true, force: idempotent === true }),
    moveAsync: ({ from, to }: { from: string; to: string }) =>
      rename(fileURLToPath(from), fileURLToPath(to)),
    copyAsync: async ({ from, to }: { from: string; to: string }) =>
      writeFile(fileURLToPath(to), await (from.includes(":") ? read(from) : packaged(from))),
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
      await writeFile(fileURLToPath(path), Buffer.from(await answer.arrayBuffer()));
      return { uri: path, status: answer.status, headers: {} };
    },
  };
}
