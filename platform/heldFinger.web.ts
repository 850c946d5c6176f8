/**
 * For what makes something appear under a finger, such as a menu or a question: a browser takes the lifting of that
 * finger for a tap on what is there now. Returns the function that ends the waiting for it.
 */
export function ignoreHeldFinger(): () => void {
  const stop = () => {
    removeEventListener("touchend", ignore, true);
    removeEventListener("touchstart", stop, true);
  };
  const ignore = (event: TouchEvent) => {
    event.preventDefault();
    stop();
  };
  addEventListener("touchend", ignore, { capture: true, passive: false });
  // A finger that comes now is another one.
  addEventListener("touchstart", stop, true);
  return stop;
}
