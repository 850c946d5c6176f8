import type { LinksDoor } from "./doors";

export const links: LinksDoor = {
  // With "noopener" the browser answers nothing, so a blocked window can't be told from an open one.
  async open(url) {
    window.open(url, "_blank", "noopener,noreferrer");
  },
};
