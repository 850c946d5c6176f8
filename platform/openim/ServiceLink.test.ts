import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { OpenImConnectionHandlers, OpenImServerFrame } from "../../core/openim/library/wire";
import { ServiceLink } from "./ServiceLink";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A link that is signed in to a service which answers nothing more by itself. */
async function openLink() {
  const positions: number[] = [];
  let service!: OpenImConnectionHandlers;
  const link = new ServiceLink({
    transport: {
      connect(_address, handlers) {
        service = handlers;
        return { send: () => undefined, close: () => undefined };
      },
    },
    newId: () => crypto.randomUUID(),
    onEvent: () => undefined,
    onPosition: (position) => positions.push(position),
  });
  const opened = link.open("ws://service", { userID: "ann", token: "token" }, undefined);
  service.onOpen();
  service.onFrame({ type: "accepted" });
  await opened;
  return { link, positions, tell: (frame: unknown) => service.onFrame(frame as OpenImServerFrame) };
}

test("whoever ends a session on a silent line waits two seconds, not for an answer", async () => {
  const { link } = await openLink();
  const change = expect(link.call("deleteFriend", "ben", "op")).rejects.toMatchObject({
    code: 10000,
  });
  link.setListened(false);
  await vi.advanceTimersByTimeAsync(2000);
  await change;
});

test("a position that can't be read is not kept", async () => {
  const { positions, tell } = await openLink();
  for (const position of [7, -1, 1.5, "9", null]) tell({ type: "events", events: [], position });
  expect(positions).toEqual([7]);
});
