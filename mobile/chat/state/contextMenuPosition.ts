export interface MenuAnchor {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface ContextMenuPlace {
  readonly anchor: MenuAnchor;
  readonly own: boolean;
  readonly itemCount: number;
  readonly hasDivider: boolean;
  readonly containerWidth: number;
  readonly containerHeight: number;
  readonly topSafe: number;
  readonly bottomSafe: number;
}

export interface ContextMenuPosition {
  readonly left: number;
  readonly top: number;
  readonly placement: "below" | "above";
  readonly width: number;
  readonly estimatedHeight: number;
}

export const CONTEXT_MENU_WIDTH = 204;
export const CONTEXT_MENU_ROW_HEIGHT = 44;

const LEAST_WIDTH = 160;
const EDGE = 12;
const GAP = 6;
const DIVIDER = 9;
const PADDING = 10;

/** Puts the menu below its bubble, else above it, else as low as it fits; always clear of the edges. */
export function computeContextMenuPosition(place: ContextMenuPlace): ContextMenuPosition {
  const { anchor, own, itemCount, hasDivider, containerWidth, containerHeight } = place;
  const width = Math.min(CONTEXT_MENU_WIDTH, Math.max(LEAST_WIDTH, containerWidth - 2 * EDGE));
  const estimatedHeight =
    itemCount * CONTEXT_MENU_ROW_HEIGHT + (hasDivider ? DIVIDER : 0) + PADDING;
  const preferred = own ? anchor.x + anchor.width - width : anchor.x;
  const left = Math.max(EDGE, Math.min(preferred, containerWidth - width - EDGE));

  const minTop = place.topSafe + EDGE;
  const maxTop = Math.max(minTop, containerHeight - place.bottomSafe - EDGE - estimatedHeight);
  const below = anchor.y + anchor.height + GAP;
  const above = anchor.y - GAP - estimatedHeight;
  const fitsAbove = below > maxTop && above >= minTop;
  return {
    left,
    top: fitsAbove ? above : Math.max(minTop, Math.min(below, maxTop)),
    placement: fitsAbove ? "above" : "below",
    width,
    estimatedHeight,
  };
}
