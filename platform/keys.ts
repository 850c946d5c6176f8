import type { KeyProps } from "./doors";

/** Phones reach the same through the actions of their screen readers. */
export const onKeys = (_handlers: Readonly<Record<string, () => void>>): KeyProps => ({});
