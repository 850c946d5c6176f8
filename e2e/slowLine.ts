import type { Page } from "playwright-core";

export interface SlowLine {
  /** Resolves when the page has been sent a message with this text. Ask before it is on its way. */
  arrival(text: string): Promise<void>;
}

/** Has every message and answer of the server take its time, as on a bad line. Call it before signing in. */
export async function withSlowLine(page: Page, roundTripMs: number): Promise<SlowLine> {
  const wait = (ms: number) => new Promise((arrived) => setTimeout(arrived, ms));
  const awaited = new Map<string, () => void>();
  await page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((message) => void wait(roundTripMs / 2).then(() => server.send(message)));
    // Also the end takes its time: what was sent before it arrives before it.
    server.onClose((code, reason) => {
      void wait(roundTripMs / 2).then(() =>
        socket.close({ code: code ?? 1000, reason: reason ?? "" }),
      );
    });
    server.onMessage(async (message) => {
      await wait(roundTripMs / 2);
      socket.send(message);
      for (const [text, tell] of awaited) if (message.includes(text)) tell();
    });
  });
  await page.route(/\/(im|v1)\//, async (route) => {
    await wait(roundTripMs);
    await route.continue();
  });
  return {
    arrival: (text) => new Promise((tell) => awaited.set(text, tell)),
  };
}
