import { expect, it, vi } from "vitest";
import type { ImageMessage } from "../../../core/messages/chatMessage";
import { imageMessage } from "../../../core/messages/messageFixtures";
import { PreviewPrefetch } from "./PreviewPrefetch";
import { preview } from "./previewFixtures";

/** Row n shows picture n; those that end in 9 have more than 2 MiB. */
function chat() {
  const pictures = Array.from({ length: 60 }, (_, row) => imageMessage({ clientMsgId: `${row}` }));
  const running = new Map<string, () => void>();
  const known = new Set<string>();
  let most = 0;
  const access = vi.fn();
  const prefetch = new PreviewPrefetch({
    api: { getPrivateImageAccess: access, getPrivateAttachmentAccess: access },
    files: {
      peek: (key) => (known.has(key) ? "file:" : undefined),
      load: ({ id, key }) =>
        new Promise((resolve) => {
          running.set(id, () => {
            running.delete(id);
            known.add(key);
            resolve("file:");
          });
          most = Math.max(most, running.size);
        }),
    },
    describe: ({ clientMsgId }) => preview(clientMsgId, clientMsgId.endsWith("9") ? 3 : 1),
    above: (row) => pictures.slice(Math.max(0, row - 14), row).reverse(),
  });
  return {
    prefetch,
    running: () => [...running.keys()],
    most: () => most,
    async finish() {
      const order: string[] = [];
      while (running.size > 0) {
        for (const [id, done] of [...running]) {
          order.push(id);
          done();
        }
        await new Promise((resolve) => setTimeout(resolve));
      }
      return order;
    },
  };
}

it("loads what the reader comes to next, two at a time, and nothing twice", async () => {
  const { prefetch, running, most, finish } = chat();
  prefetch.schedule(40);
  expect(running()).toEqual(["38", "37"]);
  // The reader is elsewhere: what runs goes on, what waited does not.
  prefetch.schedule(20);
  expect(await finish()).toEqual([
    "38",
    "37",
    "18",
    "17",
    "16",
    "15",
    "14",
    "13",
    "12",
    "11",
    "10",
    "8",
    "7",
    "6",
  ]);
  expect(most()).toBe(2);
  prefetch.schedule(20);
  expect(running()).toEqual([]);
});

it("fills up from older messages near the first row, and stops when told to", async () => {
  const { prefetch, running, finish } = chat();
  const older = Array.from({ length: 24 }, (_, index) =>
    imageMessage({ clientMsgId: `old ${index}` }),
  ) as ImageMessage[];
  prefetch.addOlder(older);
  prefetch.schedule(10);
  const order = await finish();
  expect(order.filter((id) => id.startsWith("old"))).toEqual(["old 0", "old 1", "old 2", "old 3"]);
  prefetch.schedule(30);
  prefetch.stop();
  await finish();
  prefetch.schedule(50);
  expect(running()).toEqual([]);
});
