/** Whole numbers below a bound, the same ones for the same seed; for tests and measurements. */
export function seededRandom(seed: number): (below: number) => number {
  let state = seed + 1;
  return (below) => {
    state = (state * 48_271) % 2_147_483_647;
    return Math.floor((state / 2_147_483_647) * below);
  };
}
