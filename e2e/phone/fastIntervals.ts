/** Loaded into a server before it begins: whatever it does again and again it does ten times as often. */
const { setInterval: begin } = globalThis;
globalThis.setInterval = ((work: () => void, ms = 0, ...given: []) =>
  begin(work, ms / 10, ...given)) as typeof setInterval;
