/** Lets the person say whether to close a page that still has something to do. A phone's app is not closed so. */
export const askBeforeClosing = (_hasWork: () => boolean): (() => void) => {
  return () => undefined;
};
