import type { Page } from "playwright-core";
import type { OpenImRemoteCallName } from "../core/openim/library/wire";

/** Has something happen while the next answer to a call is on its way: it arrives after the news of that. */
export type Overtake = (call: OpenImRemoteCallName, change: () => Promise<unknown>) => void;

/** Call it before signing in. */
export async function withOvertaking(page: Page): Promise<Overtake> {
  let awaited: { call: string; change: () => Promise<unknown>; id?: string } | undefined;
  await page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((message) => {
      const { name, id } = JSON.parse(String(message));
      if (awaited && name === awaited.call) awaited.id ??= id;
      server.send(message);
    });
    server.onMessage(async (message) => {
      const { id } = JSON.parse(String(message));
      if (awaited?.id !== undefined && id === awaited.id) {
        const { change } = awaited;
        awaited = undefined;
        await change();
        await page.waitForTimeout(200);
      }
      socket.send(message);
    });
  });
  return (call, change) => {
    awaited = { call, change };
  };
}
