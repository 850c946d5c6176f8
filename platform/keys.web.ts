import type { KeyProps } from "./doors";

export const onKeys = (handlers: Readonly<Record<string, () => void>>): KeyProps => ({
  onKeyDown(event) {
    const handler = handlers[event.key];
    if (!handler) return;
    event.preventDefault();
    event.stopPropagation();
    handler();
  },
});
