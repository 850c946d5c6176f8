import type { Page } from "playwright-core";

/**
 * Has a page count the addresses of files that it holds, until it lets go of them. A text, because the page
 * runs it and does not know what a compiled function refers to.
 */
export const countAddresses = `{
  const held = window.heldAddresses = new Set();
  const { createObjectURL, revokeObjectURL } = URL;
  URL.createObjectURL = (file) => {
    const address = createObjectURL.call(URL, file);
    held.add(address);
    return address;
  };
  URL.revokeObjectURL = (address) => {
    held.delete(address);
    revokeObjectURL.call(URL, address);
  };
}`;

export const heldAddresses = (page: Page) => page.evaluate<number>("window.heldAddresses.size");
