import { expect, it } from "vitest";
import type { ChatMessage } from "../../core/messages/chatMessage";
import {
  applyHistoryPlacement,
  mergeSessionHistory,
} from "../../core/messages/history/sessionHistory";
import { seededRandom } from "../../lib/seededRandom";
import {
  createNativeHistoryWorker,
  type PlannerRow,
  type VelmarHistoryWorker,
} from "./nativeHistoryWorker";

const text = (id: number, sentAtMs: number): ChatMessage => ({
  kind: "text",
  scopeKey: "scope",
  conversationId: "chat",
  clientMsgId: `client-${id}`,
  serverMsgId: `server-${id}`,
  senderId: "peer",
  recipient: { kind: "user", id: "peer" },
  sentAtMs,
  sequence: id,
  status: "server-confirmed",
  text: String(id),
});

/** Decides by looking at everything, and checks that it holds the list that it is thought to hold. */
function plainPlanner(): VelmarHistoryWorker & { reused: number } {
  let held: { revision: number; rows: PlannerRow[] } | undefined;
  const planner = {
    reused: 0,
    plan(
      _id: number,
      previous: number,
      revision: number,
      rows: PlannerRow[] | null,
      batch: PlannerRow[],
    ) {
      if (!rows && held?.revision !== previous) throw new Error("Holds another list");
      if (!rows) planner.reused += 1;
      const all = [...(rows ?? held?.rows ?? []), ...batch];
      const isNew = new Set(all.map((row) => row[3])).size === all.length;
      held = { revision, rows: all };
      const [first, last] = [batch[0], batch.at(-1)];
      if (!isNew || !first || !last) return 0;
      return first[0] <= last[0] ? 1 : -1;
    },
    release: () => {
      held = undefined;
    },
  };
  return planner;
}

it("places batches exactly as a full merge would", async () => {
  const random = seededRandom(5);
  const planner = plainPlanner();
  const worker = createNativeHistoryWorker(planner);
  if (!worker) throw new Error("No worker");
  let placed: readonly ChatMessage[] = [];
  let merged: readonly ChatMessage[] = [];
  let placements = 0;
  for (let round = 0; round < 200; round += 1) {
    const start = random(400) * 10;
    const count = 1 + random(4);
    const batch = Array.from({ length: count }, (_, index) => {
      const at = start + index * 3;
      return text(at, at);
    });
    if (random(2) === 0) batch.reverse();
    const placement = await worker.plan(placed, batch);
    if (placement) placements += 1;
    placed = placement
      ? applyHistoryPlacement(placed, batch, placement)
      : mergeSessionHistory(placed, batch);
    merged = mergeSessionHistory([...merged], batch);
    expect(placed.map((row) => row.clientMsgId)).toEqual(merged.map((row) => row.clientMsgId));
  }
  expect(placements).toBeGreaterThan(0);
  expect(planner.reused).toBeGreaterThan(0);
});

it("ignores the answer to a plan that was overtaken", async () => {
  const answers: ((answer: number) => void)[] = [];
  const worker = createNativeHistoryWorker({
    plan: () => new Promise((resolve) => answers.push(resolve)),
    release: () => {},
  });
  const late = worker?.plan([], [text(1, 1)]);
  worker?.reset();
  answers[0]?.(1);
  expect(await late).toBeUndefined();
});
