/** Done when its inputs differ from those of the last time. What `run` gives is called before the next run. */
export interface InputStep {
  readonly inputs: readonly unknown[];
  readonly run: () => (() => void) | undefined;
}

interface DoneStep {
  readonly inputs: readonly unknown[];
  readonly cleanUp: (() => void) | undefined;
}

/** Steps that follow changing inputs in a fixed order, all clean-ups before the first new run. */
export class InputSteps {
  #done: DoneStep[] = [];

  /** Always the same steps, in the same order. */
  update(steps: readonly InputStep[]): void {
    const isDue = steps.map(({ inputs }, index) => !sameInputs(this.#done[index]?.inputs, inputs));
    this.#done.forEach((step, index) => {
      if (isDue[index]) step.cleanUp?.();
    });
    steps.forEach(({ inputs, run }, index) => {
      if (isDue[index]) this.#done[index] = { inputs, cleanUp: run() };
    });
  }

  /** The next update begins afresh. */
  stop(): void {
    const done = this.#done;
    this.#done = [];
    for (const { cleanUp } of done) cleanUp?.();
  }
}

export function sameInputs(
  old: readonly unknown[] | undefined,
  inputs: readonly unknown[],
): boolean {
  return (
    old?.length === inputs.length && inputs.every((input, index) => Object.is(input, old[index]))
  );
}
