import type { Page } from "playwright-core";

/**
 * Does with the page what a browser does that translates it: every text, also one that comes later, gives way to a
 * new one within <font>. Call it before the page is opened.
 */
export async function translate(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const isTranslated = (text: Node) =>
      text.parentElement?.closest("font, script, style, textarea");
    const wrap = (text: Node) => {
      if (!text.parentElement || !text.nodeValue?.trim() || isTranslated(text)) return;
      const font = document.createElement("font");
      font.append(document.createElement("font"));
      font.firstElementChild?.append(text.nodeValue);
      text.parentElement.replaceChild(font, text);
    };
    const wrapAll = (node: Node) => {
      const texts = document.createTreeWalker(node, NodeFilter.SHOW_TEXT);
      const found: Node[] = [];
      while (texts.nextNode()) found.push(texts.currentNode);
      if (node.nodeType === Node.TEXT_NODE) found.push(node);
      found.forEach(wrap);
    };
    new MutationObserver((changes) => {
      for (const { type, target, addedNodes } of changes) {
        if (type === "characterData") wrap(target);
        else addedNodes.forEach(wrapAll);
      }
    }).observe(document, { subtree: true, childList: true, characterData: true });
  });
}
