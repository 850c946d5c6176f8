import { cacheDirectory, deleteAsync, readDirectoryAsync } from "expo-file-system/legacy";

/**
 * Removes all files of the moment: those that an app stopped halfway has left, and the copies that other apps were
 * given, which read them whenever they like.
 */
export const clearTemporaryFiles = (): Promise<void> => clear("velmar-");

/** What somebody chose to send waits for the next sign-in, but not for the next start of the app. */
export const clearChosenFiles = (): Promise<void> => clear("chosen-");

async function clear(prefix: string): Promise<void> {
  if (cacheDirectory === null) return;
  const names = await readDirectoryAsync(cacheDirectory);
  const remove = (name: string) => deleteAsync(`${cacheDirectory}${name}`, { idempotent: true });
  await Promise.all(names.filter((name) => name.startsWith(prefix)).map(remove));
}
