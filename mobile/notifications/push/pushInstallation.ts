import { PushDeviceIdentitySchema } from "../../../core/api/pushRecords";
import type { DigestDoor, FilesDoor } from "../../../platform/doors";
import { isRecord } from "../messages/notificationTarget";

const FILE_NAME = "push-installation-v1.json";
const UUID_4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

type Files = Pick<FilesDoor, "documentDirectory" | "readText" | "writeText" | "move">;

/** Gives the id that this installation of the app has at home servers and relays. It is made once. */
export function createPushInstallation(
  files: Files,
  randomUuid: DigestDoor["randomUuid"],
): (appId: string) => Promise<string> {
  let known: { readonly appId: string; readonly id: Promise<string> } | undefined;

  return async (appId) => {
    if (!PushDeviceIdentitySchema.shape.appId.safeParse(appId).success) {
      throw new Error("应用发行身份无效。");
    }
    if (known && known.appId !== appId) throw new Error("应用发行身份发生变化。");
    if (known) return known.id;
    const reading = { appId, id: readOrCreate(files, randomUuid, appId) };
    known = reading;
    try {
      return await reading.id;
    } catch (failure) {
      if (known === reading) known = undefined;
      throw failure;
    }
  };
}

async function readOrCreate(
  files: Files,
  randomUuid: () => string,
  appId: string,
): Promise<string> {
  const directory = files.documentDirectory;
  if (!directory?.startsWith("file://") || !directory.endsWith("/")) {
    throw new Error("安装标识目录不可用。");
  }
  const path = `${directory}${FILE_NAME}`;
  const stored = await readRecord(files, path);
  if (stored !== undefined) return installationIdOf(stored, appId);

  const installationId = randomUuid();
  if (!UUID_4.test(installationId)) throw new Error("无法创建安装标识。");
  // Half a file would be refused for ever: it gets its name when it is complete.
  const fresh = `${path}.new`;
  await files.writeText(fresh, JSON.stringify({ schemaVersion: 1, appId, installationId }));
  await files.move(fresh, path);
  return installationId;
}

/** Undefined while there is no file. */
async function readRecord(files: Files, path: string): Promise<unknown> {
  try {
    const text = await files.readText(path);
    return text === undefined ? undefined : JSON.parse(text);
  } catch {
    throw new Error("安装标识无法读取。");
  }
}

/** A file of another app, or of a later version of this one, is left as it is. */
function installationIdOf(record: unknown, appId: string): string {
  const id = isRecord(record) && Object.keys(record).length === 3 && record["installationId"];
  const isOurs =
    isRecord(record) &&
    record["schemaVersion"] === 1 &&
    record["appId"] === appId &&
    typeof id === "string" &&
    UUID_4.test(id);
  if (!isOurs) throw new Error("安装标识归属或格式不正确。");
  return id;
}
