/*
 * Fires bursts of incoming texts at a client and checks that the time per message hardly grows
 * with the burst, that events are bundled and that the library isn't called. The fixture records
 * events and calls, and these records are emptied before the bursts.
 */
import { ClientFixture, rawConversation, rawText } from "../mobile/im/clientFixtures";
import type { Measurement } from "./Measurement";
import { medianMs } from "./timing";

const BURST = 10_000;
const PER_EVENT = 64;

/** A client that has seen the chat the burst belongs to. */
async function client(): Promise<ClientFixture> {
  const fixture = new ClientFixture();
  await fixture.ready();
  fixture.fire("OnConversationChanged", [rawConversation()]);
  await settle();
  fixture.events.length = 0;
  fixture.calls.length = 0;
  return fixture;
}

/**
 * A timer fires only after the promise callbacks already queued have run.
 */
function settle(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, 0));
}

function burst(count: number) {
  return Array.from({ length: count }, (_, index) => rawText(`text ${index}`));
}

export async function run(): Promise<Measurement[]> {
  const fixture = await client();
  const perMessage = (count: number) =>
    medianMs(5, () => {
      // Emptied for each run, so that in the end only the events of the last burst are left. That
      // is why the large burst is measured second: 10,000 messages allow 157 events.
      fixture.events.length = 0;
      fixture.fire("OnRecvNewMessages", burst(count));
    }) / count;
  const small = perMessage(BURST / 10);
  const large = perMessage(BURST);
  return [
    { name: "A tenfold burst, time per message", ratio: large / small, aim: 2 },
    {
      name: "Events for a burst of 10,000, against one for each 64 messages",
      ratio: fixture.events.length / Math.ceil(BURST / PER_EVENT),
      aim: 1,
    },
    { name: "Calls of the library for such a burst", ratio: fixture.calls.length, aim: 0 },
  ];
}
