import type { HoldingKeys } from "./heldKeyDoor";

const holds = ({ key }: KeyboardEvent) => key === " " || key === "Enter";

export const heldWithKeys: HoldingKeys = ({ press, release, lose }) => ({
  onKeyDown(event: KeyboardEvent) {
    // Elsewhere a letter that slips in would take the focus, and end the holding.
    event.stopPropagation();
    if (!holds(event)) return;
    event.preventDefault();
    if (!event.repeat) press();
  },
  onKeyUp(event: KeyboardEvent) {
    if (holds(event)) release();
  },
  onBlur: lose,
});
