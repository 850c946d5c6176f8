import { Modal, UIManager } from "react-native";

/**
 * By this a window gives the focus back. The page below must not scroll to what had it: that may lie half in sight, or
 * a list has given its place to another row meanwhile.
 */
function focus(element: HTMLElement): void {
  // A window without any control takes the focus itself.
  if (element !== document.body && element.tabIndex < 0) element.tabIndex = -1;
  element.focus({ preventScroll: true });
}
Object.assign(UIManager, { focus });

export const WindowModal = Modal;
