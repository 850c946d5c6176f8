import type { Page } from "playwright-core";

/**
 * A network that can go silent: nothing arrives any more, and nothing says so. Call it before signing in; it returns
 * the switch.
 */
export async function withSilence(page: Page): Promise<(isSilent: boolean) => void> {
  let isSilent = false;
  await page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((message) => {
      if (!isSilent) server.send(message);
    });
    server.onMessage((message) => {
      if (!isSilent) socket.send(message);
    });
  });
  await page.route(/\/(im|v1)\//, async (route) => {
    if (!isSilent) await route.continue();
  });
  return (value) => {
    isSilent = value;
  };
}
