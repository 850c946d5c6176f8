import { setTimeout as wait } from "node:timers/promises";

/** What is measured on a page, once it has come to rest. */
export async function settled<Measure>(measure: () => Promise<Measure>): Promise<Measure> {
  let last: string | undefined;
  for (let same = 0; ; ) {
    const found = await measure();
    const text = JSON.stringify(found);
    same = text === last ? same + 1 : 0;
    if (same === 3) return found;
    last = text;
    await wait(100);
  }
}
