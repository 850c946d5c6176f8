import { WebSocket } from "ws";
import type { InstanceDescriptor } from "../core/kernel/instance";
import type { ImCredentials } from "../core/kernel/signInRecords";
import type { OpenImLibrary } from "../core/openim/library/library";
import { createOpenImLibrary } from "../platform/openim/createOpenImLibrary";
import { webSocketTransport } from "../platform/openim/webSocketTransport";

/** Signs somebody in to the messaging service without an app; ends when everything missed is there. */
export async function connectLibrary(
  { apiUrl, wsUrl }: InstanceDescriptor["im"],
  { userId, token }: ImCredentials,
): Promise<OpenImLibrary> {
  const library = createOpenImLibrary({ transport: webSocketTransport(WebSocket) });
  const synced = new Promise<void>((resolve) => library.on("OnSyncServerFinish", () => resolve()));
  await library.initSDK({
    apiAddr: apiUrl,
    wsAddr: wsUrl,
    dataDir: "",
    logFilePath: "",
    logLevel: 2,
    isLogStandardOutput: false,
  });
  await library.login({ userID: userId, token });
  await synced;
  return library;
}

/** The messaging addresses of a local server. */
export function localEndpoints(origin: string): InstanceDescriptor["im"] {
  return { apiUrl: `${origin}/im`, wsUrl: `${origin.replace("http", "ws")}/im` };
}
