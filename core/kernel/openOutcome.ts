/** Whether it may still turn out either way what became of a change: nothing that contradicts it may begin. */
export function isOutcomeOpen<State extends string>(
  state: State | undefined,
): state is Extract<State, "pending" | "uncertain"> {
  return state === "pending" || state === "uncertain";
}
