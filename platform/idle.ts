type Idle = typeof globalThis & {
  requestIdleCallback?: (task: () => void) => number;
  cancelIdleCallback?: (id: number) => void;
};

const device = globalThis as Idle;
const LATER_MS = 200;

/** Runs a task when nothing else is to be done; returns the function that calls it off. */
export function whenIdle(task: () => void): () => void {
  const { requestIdleCallback, cancelIdleCallback } = device;
  if (requestIdleCallback && cancelIdleCallback) {
    const id = requestIdleCallback(task);
    return () => cancelIdleCallback(id);
  }
  const timer = setTimeout(task, LATER_MS);
  return () => clearTimeout(timer);
}
