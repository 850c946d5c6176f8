/** Tells when a page goes for good. A phone's app is no page. */
export const onPageEnd = (_listener: () => void): (() => void) => {
  return () => undefined;
};
