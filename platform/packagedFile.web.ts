import type { PackagedFile } from "./packagedFileDoor";

/** Each is fetched once and stays: there are few, and they are small. */
const files = new Map<string, ReturnType<PackagedFile>>();

export const packagedFile: PackagedFile = (picture) => {
  if (typeof picture === "number") return Promise.resolve(undefined);
  const { uri } = picture;
  const known = files.get(uri);
  if (known) return known;
  const file = fetchFile(uri);
  files.set(uri, file);
  file.catch(() => files.delete(uri));
  return file;
};

async function fetchFile(uri: string) {
  const answer = await fetch(uri);
  if (!answer.ok) return undefined;
  const content = await answer.blob();
  return { uri: URL.createObjectURL(content), byteLength: content.size };
}
