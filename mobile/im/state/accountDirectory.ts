import type { AccountScope } from "../../../core/kernel/accountScope";
import type { FilesDoor } from "../../../platform/doors";

/** What the data directories of the messaging library need of the device's files. */
export type AccountFiles = Pick<
  FilesDoor,
  "documentDirectory" | "makeDirectory" | "readText" | "writeText" | "move"
>;

/** The library's directory of one account, guarded so that it is never opened for another one. */
export async function prepareScopeDirectory(
  { serverOrigin, instanceId, userId }: AccountScope,
  files: AccountFiles,
  sha256Hex: (text: string) => Promise<string>,
): Promise<string> {
  if (!files.documentDirectory) throw new Error("应用数据目录不可用。");
  const owner = JSON.stringify([serverOrigin, instanceId, userId]);
  const directory = `${files.documentDirectory}openim-v1/${await sha256Hex(owner)}/`;
  await files.makeDirectory(directory);

  const guard = `${directory}scope.json`;
  const recorded = await files.readText(guard);
  if (!recorded) {
    // Moved into place: a half-written guard would lock the account out for good.
    await files.writeText(`${guard}.new`, owner);
    await files.move(`${guard}.new`, guard);
  } else if (recorded !== owner) {
    throw new Error("账号缓存标识不一致，已阻止打开该目录。");
  }
  return decodeURIComponent(directory.replace(/^file:\/\//, "").replace(/\/$/, ""));
}
